import { withTimeout } from '@/common/async';
import {
  type BridgeEvent,
  type BridgeWelcome,
  CLOSE_FLUSH_BUDGET_MS,
  HELLO_KIND,
  SAVE_FLUSH_BUDGET_MS,
  WELCOME_KIND,
} from '@/common/cutBridge/frames';
import type { BridgeEvents, CloseDecision } from '@/common/cutBridge/methods';
import { isRecord } from '@/common/isRecord';
import { type CutHostServices, createWorkbenchBridgeHost } from './bridgeHost';

interface SessionOptions {
  frame: HTMLIFrameElement;
  project(): { id: string; name: string };
  services: CutHostServices;
  /** Called when the page has connected, also after each reload. */
  onConnect(): void;
}

export interface FrameSession {
  send<Name extends keyof BridgeEvents>(event: Name, payload: BridgeEvents[Name]): void;
  /** The page saves and answers whether it may go. One that stays silent may, with nothing known to be saved. */
  requestClose(): Promise<CloseDecision>;
  /** The page stores its last edits and stays, whatever it is doing. */
  requestSave(): Promise<CloseDecision>;
  end(): void;
}

const answerMs = 2500;

/** A fetched file is handed over, not copied. */
const transfersOf = (result: unknown) =>
  isRecord(result) && result.bytes instanceof ArrayBuffer ? [result.bytes] : [];

/** Serves the page in this frame, and nobody else. */
export function startFrameSession({ frame, project, services, onConnect }: SessionOptions): FrameSession {
  const closeRequests = new Map<number, (decision: CloseDecision) => void>();
  const { handleMessage, protocolVersion } = createWorkbenchBridgeHost({
    ...services,
    closeWorkbench: ({ requestId, ...decision }) => closeRequests.get(requestId)?.(decision),
  });
  let port: MessagePort | undefined;
  let lastRequestId = 0;

  function welcome({ data, source, origin }: MessageEvent) {
    const page = frame.contentWindow;
    // The frame's window stays the same when it is led to another site.
    if (!page || source !== page || origin !== location.origin || !isRecord(data) || data.kind !== HELLO_KIND)
      return;
    const { port1, port2 } = new MessageChannel();
    port?.close();
    port = port1;
    port1.onmessage = async ({ data: request }) => {
      const response = await handleMessage(request);
      if (response) port1.postMessage(response, response.ok ? transfersOf(response.result) : []);
    };
    const { id: projectId, name: projectName } = project();
    const answer: BridgeWelcome = { kind: WELCOME_KIND, protocolVersion, projectId, projectName };
    page.postMessage(answer, location.origin, [port2]);
    onConnect();
  }
  window.addEventListener('message', welcome);

  const send: FrameSession['send'] = (event, payload) =>
    port?.postMessage({ kind: 'evt', event, payload } satisfies BridgeEvent);

  async function request(savesOnly: boolean, budgetMs: number): Promise<CloseDecision> {
    if (!port) return { confirmed: true };
    const requestId = ++lastRequestId;
    const answer = new Promise<CloseDecision>(resolve => closeRequests.set(requestId, resolve));
    send('close.request', { requestId, savesOnly });
    return withTimeout(answer, budgetMs + answerMs, 'no answer')
      .catch(() => ({ confirmed: true, saved: false }))
      .finally(() => closeRequests.delete(requestId));
  }

  return {
    send,
    requestClose: () => request(false, CLOSE_FLUSH_BUDGET_MS),
    requestSave: () => request(true, SAVE_FLUSH_BUDGET_MS),
    end() {
      window.removeEventListener('message', welcome);
      port?.close();
    },
  };
}
