#define GL_GLEXT_PROTOTYPES
#include "objc/platform/rtcshader.h"

#include <GL/glext.h>

#include <array>

namespace {

constexpr const char* kVertexShader = R"(#version 120
attribute vec2 position;
attribute vec2 corner;
varying vec2 at;
void main() {
  gl_Position = vec4(position, 0.0, 1.0);
  at = corner;
})";

/// BT.601, as everything else of the kit.
constexpr const char* kFragmentShader = R"(#version 120
uniform sampler2D planeY, planeU, planeV;
varying vec2 at;
void main() {
  float y = 1.1644 * (texture2D(planeY, at).r - 0.0627);
  float u = texture2D(planeU, at).r - 0.5020;
  float v = texture2D(planeV, at).r - 0.5020;
  gl_FragColor = vec4(y + 1.5960 * v, y - 0.3918 * u - 0.8130 * v, y + 2.0172 * u, 1.0);
})";

enum Attribute : GLuint { kPosition, kCorner };

struct Point {
  GLfloat x, y;
};

// The corners of a viewport and of a picture, both clockwise from the upper left one.
constexpr std::array<Point, 4> kPositions{{{-1, 1}, {1, 1}, {1, -1}, {-1, -1}}};
constexpr std::array<Point, 4> kCorners{{{0, 0}, {1, 0}, {1, 1}, {0, 1}}};

void addShader(GLuint program, GLenum type, const char* source) {
  const GLuint shader = glCreateShader(type);
  glShaderSource(shader, 1, &source, nullptr);
  glCompileShader(shader);
  glAttachShader(program, shader);
  glDeleteShader(shader);  // As soon as the program goes.
}

GLuint makeProgram() {
  const GLuint program = glCreateProgram();
  addShader(program, GL_VERTEX_SHADER, kVertexShader);
  addShader(program, GL_FRAGMENT_SHADER, kFragmentShader);
  glBindAttribLocation(program, kPosition, "position");
  glBindAttribLocation(program, kCorner, "corner");
  glLinkProgram(program);
  GLint isLinked = GL_FALSE;
  glGetProgramiv(program, GL_LINK_STATUS, &isLinked);
  if (!isLinked) {
    std::array<char, 512> reason{};
    glGetProgramInfoLog(program, reason.size(), nullptr, reason.data());
    NSLog(@"The video shader does not work here: %s", reason.data());
  }
  glUseProgram(program);
  glUniform1i(glGetUniformLocation(program, "planeY"), 0);
  glUniform1i(glGetUniformLocation(program, "planeU"), 1);
  glUniform1i(glGetUniformLocation(program, "planeV"), 2);
  return program;
}

}  // namespace

@implementation RTCDefaultShader

@synthesize mirror = mirror_;

- (void)applyShadingForFrameWithWidth:(int)width
                               height:(int)height
                             rotation:(NSInteger)rotation
                               yPlane:(GLuint)yPlane
                               uPlane:(GLuint)uPlane
                               vPlane:(GLuint)vPlane {
  if (!glIsProgram(program_)) program_ = makeProgram();  // The view has a new context in each window.
  glUseProgram(program_);
  const std::array<GLuint, 3> planes{yPlane, uPlane, vPlane};
  for (size_t i = 0; i < planes.size(); ++i) {
    glActiveTexture(GL_TEXTURE0 + i);
    glBindTexture(GL_TEXTURE_2D, planes[i]);
  }

  std::array<Point, 4> corners;
  for (size_t i = 0; i < corners.size(); ++i) {
    const size_t seen = mirror_ ? i ^ 1 : i;
    corners[i] = kCorners[(seen + 4 - rotation / 90 % 4) % 4];
  }
  glVertexAttribPointer(kPosition, 2, GL_FLOAT, GL_FALSE, 0, kPositions.data());
  glVertexAttribPointer(kCorner, 2, GL_FLOAT, GL_FALSE, 0, corners.data());
  glEnableVertexAttribArray(kPosition);
  glEnableVertexAttribArray(kCorner);
  glDrawArrays(GL_TRIANGLE_FAN, 0, kPositions.size());
}

@end
