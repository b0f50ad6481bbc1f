import { type AgentPageMessage, type AgentPageNews, agentHello, agentWelcome } from '@/common/agent/page';
import { isRecord } from '@/common/isRecord';

export interface PageSession {
  send<Name extends keyof AgentPageNews>(channel: Name, value: AgentPageNews[Name]): void;
  end(): void;
}

/** Talks with the agent's page in this frame, and with nobody else who may come to stand there. */
export function startPageSession(options: {
  frame: HTMLIFrameElement;
  /** Of the agent's page. */
  origin: string;
  /** Also after each reload of the page. */
  onConnect(): void;
  /** The page has gone: it was led elsewhere, or has crashed. */
  onGone(): void;
  onMessage(message: AgentPageMessage): void;
}): PageSession {
  const { frame, origin, onConnect, onGone, onMessage } = options;
  let port: MessagePort | undefined;

  function leave() {
    const former = port;
    port = undefined;
    former?.close();
  }

  function welcome({ data, source, origin: from }: MessageEvent) {
    const page = frame.contentWindow;
    if (!page || source !== page || from !== origin || data !== agentHello) return;
    leave();
    const { port1, port2 } = new MessageChannel();
    port = port1;
    port1.onmessage = ({ data: message }) => {
      if (port === port1 && isRecord(message) && Array.isArray(message.args))
        onMessage(message as unknown as AgentPageMessage);
    };
    port1.addEventListener('close', () => port === port1 && onGone());
    page.postMessage(agentWelcome, origin, [port2]);
    onConnect();
  }
  window.addEventListener('message', welcome);

  return {
    send: (channel, value) => port?.postMessage({ channel, value }),
    end() {
      window.removeEventListener('message', welcome);
      leave();
    },
  };
}
