import { bridgePath } from '@/common/bridge/roads';
import {
  createMessageReader,
  encodeMessage,
  type Frame,
  type HostMessage,
  largestMessage,
} from '@/common/bridge/wire';
import { createKeyedListeners } from '@/common/listeners';
import { sendWindowEvent } from '@/common/windowEvents';
import { createOutgoing } from './outgoing';

/** The page's end of the bridge. */
export interface HostConnection {
  call(channel: string, args: unknown[]): Promise<unknown>;
  tell(channel: string, args: unknown[]): void;
  /** Answers how to stop listening. */
  listen(channel: string, listener: (payload: unknown) => void): () => void;
  /** Reaches the page's own listeners, as a push of the host does; false when there are none. */
  announce(channel: string, payload?: unknown): boolean;
}

interface Waiter {
  resolve(value: unknown): void;
  reject(error: Error): void;
}

const reconnectAfterMs = 1000;

/** Keeps one socket open. What is sent before it opens waits for it. */
export function connectToHost(): HostConnection {
  const waiting = new Map<number, Waiter>();
  const listeners = createKeyedListeners<[payload?: unknown]>();
  let lastCall = 0;
  let socket: WebSocket;
  const outgoing = createOutgoing(() => socket);

  function receive(message: HostMessage) {
    if (message.answer === undefined) return void listeners.call(message.push, message.payload);
    const waiter = waiting.get(message.answer);
    waiting.delete(message.answer);
    if (message.error === undefined) waiter?.resolve(message.value);
    else waiter?.reject(new Error(message.error));
  }

  function open() {
    socket = new WebSocket(`ws://${location.host}${bridgePath}`);
    socket.binaryType = 'arraybuffer';
    socket.onopen = () => {
      sendWindowEvent('orvex_host_connection', { isConnected: true });
      outgoing.flush();
    };
    const read = createMessageReader(message => receive(message as HostMessage));
    socket.onmessage = ({ data }: MessageEvent<string | ArrayBuffer>) =>
      read(typeof data === 'string' ? data : new Uint8Array(data));
    socket.onclose = () => {
      sendWindowEvent('orvex_host_connection', { isConnected: false });
      // The host may have run a call whose answer is lost, so none is sent again.
      for (const { reject } of waiting.values()) reject(new Error('与主程序的连接已断开'));
      waiting.clear();
      outgoing.clear();
      setTimeout(open, reconnectAfterMs);
    };
  }

  function send(frames: Frame[]) {
    if (frames.some(({ length }) => length > largestMessage)) throw new Error('数据过大，无法发送给主程序');
    outgoing.send(frames);
  }

  open();
  return {
    call: (channel, args) =>
      new Promise((resolve, reject) => {
        const call = ++lastCall;
        send(encodeMessage({ call, channel, args }));
        waiting.set(call, { resolve, reject });
      }),
    tell: (channel, args) => send(encodeMessage({ channel, args })),
    listen: listeners.add,
    announce: listeners.call,
  };
}
