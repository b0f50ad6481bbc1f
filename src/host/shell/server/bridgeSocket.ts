import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import { channelOf } from '@/common/bridge/members';
import { createMessageReader, encodeMessage, type HostMessage, largestMessage } from '@/common/bridge/wire';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import type { Caller, Channels } from '../../channels';

const log = createLog('bridge');

export interface OpenPages {
  /** The page that was used last, among those that are open. */
  latest(): Caller | undefined;
  all(): Caller[];
}

export interface BridgeSocket extends OpenPages {
  accept(request: IncomingMessage, socket: Duplex, head: Buffer): void;
  /** A call that the page waits for outside its socket. */
  ask(channel: string): Promise<unknown>;
  stop(): void;
}

interface Request {
  call?: number;
  channel: string;
  args: unknown[];
}

function isRequest(message: unknown): message is Request {
  if (!message || typeof message !== 'object') return false;
  const { call, channel, args } = message as Partial<Request>;
  return (call === undefined || Number.isInteger(call)) && typeof channel === 'string' && Array.isArray(args);
}

/** The host's end of the bridge: each open page has one socket. */
export function createBridgeSocket(channels: Channels): BridgeSocket {
  const server = new WebSocketServer({
    noServer: true,
    maxPayload: largestMessage,
    perMessageDeflate: false,
    // The host has parsed the text once it has parsed the JSON.
    skipUTF8Validation: true,
  });
  /** In the order of their last use. */
  const pages = new Map<WebSocket, Caller>();
  let lastId = 0;

  function openPage(socket: WebSocket) {
    const send = (message: HostMessage) => {
      if (socket.readyState !== socket.OPEN) return;
      for (const frame of encodeMessage(message)) socket.send(frame);
    };
    const gone = new AbortController();
    const page: Caller = {
      id: `page-${++lastId}`,
      push: (member, ...[payload]) => send({ push: channelOf(member), payload }),
      onGone(listener) {
        // A wrapper of its own, so that one function can listen twice.
        const hear = () => listener();
        if (gone.signal.aborted) hear();
        gone.signal.addEventListener('abort', hear);
        return () => gone.signal.removeEventListener('abort', hear);
      },
    };
    pages.set(socket, page);

    async function answer(message: unknown) {
      if (!isRequest(message)) throw new Error('not a call');
      const { call, channel, args } = message;
      pages.delete(socket);
      pages.set(socket, page);
      try {
        const value = await channels.call(page, channel, args);
        if (call !== undefined) send({ answer: call, value });
      } catch (error) {
        if (call === undefined) log.warn(`${channel}:`, error);
        else send({ answer: call, error: errorMessage(error, 'failed') });
      }
    }
    const refuse = (error: unknown) => log.warn('message refused:', error);
    const read = createMessageReader(message => void answer(message).catch(refuse));

    socket.on('message', (data, isBinary) => {
      try {
        read(isBinary ? (data as Buffer) : data.toString());
      } catch (error) {
        refuse(error);
      }
    });
    socket.on('error', error => log.warn('socket closed:', error));
    socket.on('close', () => {
      pages.delete(socket);
      gone.abort();
    });
  }

  const latest = () => [...pages.values()].at(-1);

  return {
    accept: (request, socket, head) => server.handleUpgrade(request, socket, head, openPage),
    async ask(channel) {
      const page = latest();
      return page && channels.call(page, channel, []);
    },
    latest,
    all: () => [...pages.values()],
    stop() {
      for (const socket of pages.keys()) socket.terminate();
    },
  };
}
