import {
  BRIDGE_PROTOCOL_VERSION,
  type BridgeHello,
  HELLO_KIND,
  WELCOME_KIND,
} from '@/common/cutBridge/frames';
import { isRecord } from '@/common/isRecord';

export interface HostConnection {
  projectId: string;
  projectName: string;
  port: MessagePort;
}

/** Greets the window around the frame. Without a welcome it waits for ever. */
export function connectToHost(): Promise<HostConnection> {
  return new Promise((resolve, reject) => {
    function receive({ data, source, origin, ports: [port] }: MessageEvent) {
      // Another site that framed this page must not open the user's cuts and be handed their files.
      const isFromStudio = source === window.parent && origin === location.origin;
      if (!isFromStudio || !isRecord(data) || data.kind !== WELCOME_KIND) return;
      window.removeEventListener('message', receive);
      if (data.protocolVersion !== BRIDGE_PROTOCOL_VERSION) {
        reject(
          new Error(`桥协议版本不匹配：宿主 ${data.protocolVersion}，本应用 ${BRIDGE_PROTOCOL_VERSION}`),
        );
      } else if (!port) {
        reject(new Error('握手消息里没有 MessagePort'));
      } else {
        resolve({
          projectId: String(data.projectId ?? ''),
          projectName: String(data.projectName ?? ''),
          port,
        });
      }
    }
    window.addEventListener('message', receive);
    const hello: BridgeHello = { kind: HELLO_KIND, protocolVersion: BRIDGE_PROTOCOL_VERSION };
    window.parent.postMessage(hello, '*');
  });
}
