import type { Socket } from 'node:net';

const sockets = new Set<Socket>();

/** Notes one end of a connection whose other end may belong to the same process. */
export function noteSocket(socket: Socket): void {
  sockets.add(socket);
  socket.once('close', () => sockets.delete(socket));
}

/** Whether something was written to one of them and has not come out of the other: that takes a busy machine its time. */
export function isUnderWay(): boolean {
  const ends = [...sockets].filter(({ connecting, destroyed }) => !connecting && !destroyed);
  return ends.some((from) => {
    const to = ends.find(({ localPort, remotePort }) => localPort === from.remotePort && remotePort === from.localPort);
    return to?.readableFlowing === true && to.bytesRead < from.bytesWritten;
  });
}
