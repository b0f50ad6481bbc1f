import type { Frame } from '@/common/bridge/wire';

/** A socket masks what it is given before it returns: some megabytes at once would hold the page for several frames. */
const bytesPerTurn = 512 * 1024;

/** Sends messages in their order. Small ones leave at once, long runs of bytes a piece in each turn. */
export function createOutgoing(currentSocket: () => WebSocket) {
  const queue: Frame[] = [];
  // Unlike a timer, it isn't slowed while the window is hidden.
  const nextTurn = new MessageChannel();
  let isWaiting = false;
  nextTurn.port1.onmessage = () => {
    isWaiting = false;
    flush();
  };

  function flush() {
    const socket = currentSocket();
    while (!isWaiting && socket.readyState === WebSocket.OPEN) {
      const frame = queue.shift();
      if (frame === undefined) return;
      if (typeof frame === 'string' || frame.length <= bytesPerTurn) {
        socket.send(frame);
        continue;
      }
      socket.send(frame.subarray(0, bytesPerTurn));
      queue.unshift(frame.subarray(bytesPerTurn));
      isWaiting = true;
      nextTurn.port2.postMessage(null);
    }
  }

  return {
    flush,
    /** The bytes are read later: they must stay as they are until the call has its answer. */
    send(frames: Frame[]): void {
      queue.push(...frames);
      flush();
    },
    clear(): void {
      queue.length = 0;
    },
  };
}
