import { type AgentPageMessage, type AgentPageNews, agentHello, agentWelcome } from '@/common/agent/page';
import { isRecord } from '@/common/isRecord';

export interface PageSession {
  send<Name extends keyof AgentPageNews>(channel: Name, value: AgentPageNews[Name]): void;
  end(): void;
}

/** A page that the browser refuses to show loads, too, and never says a word. */
const firstWordMs = 3000;
const pauseMs = 5000;
/** The agent may be busy for a while. */
const answerMs = 12_000;

/**
 * Talks with the agent's page in this frame, and with nobody else who may come to stand there. Neither a crash nor a
 * page that was led elsewhere says goodbye, so it asks now and then.
 */
export function startPageSession(options: {
  frame: HTMLIFrameElement;
  /** The origin of the agent's page. */
  origin: string;
  /** Called when the page has connected, also after each reload. */
  onConnect(): void;
  /** The page has stopped answering, or answers again. */
  onSilence(isSilent: boolean): void;
  onMessage(message: AgentPageMessage): void;
}): PageSession {
  const { frame, origin, onConnect, onSilence, onMessage } = options;
  let port: MessagePort | undefined;
  let timer: ReturnType<typeof setTimeout>;

  function ask(patienceMs: number) {
    clearTimeout(timer);
    port?.postMessage({ channel: 'tq:ping', value: null });
    timer = setTimeout(() => onSilence(true), patienceMs);
  }
  function hear() {
    onSilence(false);
    clearTimeout(timer);
    timer = setTimeout(() => ask(answerMs), pauseMs);
  }

  function welcome({ data, source, origin: from }: MessageEvent) {
    const page = frame.contentWindow;
    if (!page || source !== page || from !== origin || data !== agentHello) return;
    const { port1, port2 } = new MessageChannel();
    port?.close();
    port = port1;
    port1.onmessage = ({ data: message }) => {
      if (port !== port1 || !isRecord(message) || !Array.isArray(message.args)) return;
      hear();
      onMessage(message as unknown as AgentPageMessage);
    };
    page.postMessage(agentWelcome, origin, [port2]);
    hear();
    onConnect();
  }
  const loaded = () => ask(firstWordMs);
  window.addEventListener('message', welcome);
  frame.addEventListener('load', loaded);

  return {
    send: (channel, value) => port?.postMessage({ channel, value }),
    end() {
      clearTimeout(timer);
      window.removeEventListener('message', welcome);
      frame.removeEventListener('load', loaded);
      port?.close();
    },
  };
}
