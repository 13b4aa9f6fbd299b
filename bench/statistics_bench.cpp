// How large the statistics are that a call with ten participants reports, where no value is missing: a sample of the
// connection, two of the own camera and microphone, and two of everybody else's, every three seconds.

#include <benchmark/benchmark.h>
#include <google/protobuf/descriptor.pb.h>
#include <google/protobuf/dynamic_message.h>

#include <cstdlib>
#include <fstream>

namespace {

using google::protobuf::FieldDescriptor;
using google::protobuf::Message;

constexpr int kOthers = 9;
constexpr double kInterval = 3;

// Gives null for a name that the schema lacks, and the callers use the result unchecked: the names
// in this benchmark have to match the schema.
const FieldDescriptor* fieldOf(const Message& message, const std::string& name) {
  return message.GetDescriptor()->FindFieldByName(name);
}

/// Values of an ordinary size.
void fill(Message& message) {
  const google::protobuf::Reflection& values = *message.GetReflection();
  for (int i = 0; i < message.GetDescriptor()->field_count(); ++i) {
    const FieldDescriptor* const field = message.GetDescriptor()->field(i);
    // Repeated fields stay empty here; addSample() appends to the one that matters.
    if (field->is_repeated()) continue;
    switch (field->cpp_type()) {
      case FieldDescriptor::CPPTYPE_STRING:
        values.SetString(&message, field, "participant-camera-1");
        break;
      case FieldDescriptor::CPPTYPE_INT64:
        // Takes three bytes as a plain varint, while a small number would take one and make the
        // report look smaller than real ones.
        values.SetInt64(&message, field, 100'000);
        break;
      case FieldDescriptor::CPPTYPE_FLOAT:
        values.SetFloat(&message, field, 0.5);
        break;
      case FieldDescriptor::CPPTYPE_BOOL:
        values.SetBool(&message, field, true);
        break;
      case FieldDescriptor::CPPTYPE_ENUM:
        values.SetEnumValue(&message, field, 1);
        break;
      // Nested messages, among others, stay unset, so a sample holds just the record that
      // addSample() chooses.
      default:
        break;
    }
  }
}

// Appends a sample, fills its own plain fields and then the one nested record with the given name.
// The report owns both messages.
void addSample(Message& report, const std::string& record) {
  Message* const sample = report.GetReflection()->AddMessage(&report, fieldOf(report, "data_infos"));
  fill(*sample);
  fill(*sample->GetReflection()->MutableMessage(sample, fieldOf(*sample, record)));
}

void StatisticsOfTen(benchmark::State& state) {
  std::ifstream file(STATISTICS_SCHEMA, std::ios::binary);
  google::protobuf::FileDescriptorSet files;
  google::protobuf::DescriptorPool schema;
  // The first file of the set has to stand alone, since the pool holds nothing that it could
  // import. Without a schema there is nothing to measure, so the program ends.
  if (!files.ParseFromIstream(&file) || !schema.BuildFile(files.file(0))) std::abort();
  // Declared after the pool and before the reports, because messages need their factory, and the
  // factory its pool, as long as they live.
  google::protobuf::DynamicMessageFactory messages;
  const Message* const example = messages.GetPrototype(schema.FindMessageTypeByName("statistic_pdu.StatisticDataInfo"));

  size_t size = 0;
  for (auto _ : state) {
    const std::unique_ptr<Message> report(example->New());
    fill(*report);
    // Three samples here and two for each of nine others make 21 in a report.
    for (const char* const own : {"candidate", "send_video", "send_audio"}) addSample(*report, own);
    for (int i = 0; i < kOthers; ++i) {
      for (const char* const received : {"recv_video", "recv_audio"}) addSample(*report, received);
    }
    // The rounds build equal reports, so the size of the last one stands for them.
    size = report->SerializeAsString().size();
  }
  state.counters["bytes_a_report"] = static_cast<double>(size);
  // A report of 6300 bytes every three seconds would be 2100 bytes a second.
  state.counters["bytes_a_second"] = static_cast<double>(size) / kInterval;
}
BENCHMARK(StatisticsOfTen);

}  // namespace
