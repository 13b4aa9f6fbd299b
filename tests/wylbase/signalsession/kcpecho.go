// Sends everything back that comes over KCP, as others have written it. Says its process and port, and goes on until it
// is killed.
package main

import (
	"fmt"
	"io"
	"net"
	"os"

	"github.com/xtaci/kcp-go"
)

func main() {
	listener, err := kcp.ListenWithOptions("127.0.0.1:0", nil, 0, 0)
	if err != nil {
		panic(err)
	}
	fmt.Println(os.Getpid(), listener.Addr().(*net.UDPAddr).Port)
	for {
		client, err := listener.AcceptKCP()
		if err != nil {
			panic(err)
		}
		client.SetWindowSize(128, 128)
		go io.Copy(client, client)
	}
}
