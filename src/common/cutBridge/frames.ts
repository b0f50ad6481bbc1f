/** What the video editor's page and the studio around its frame send each other. */
export const BRIDGE_PROTOCOL_VERSION = 1;

/** From the page to its parent window. */
export interface BridgeHello {
  kind: 'lumaro:hello';
  protocolVersion: number;
}

/** The answer, with the port that carries everything else. */
export interface BridgeWelcome {
  kind: 'lumaro:welcome';
  protocolVersion: number;
  projectId: string;
  projectName: string;
}

export const HELLO_KIND: BridgeHello['kind'] = 'lumaro:hello';
export const WELCOME_KIND: BridgeWelcome['kind'] = 'lumaro:welcome';

export interface BridgeRequest {
  kind: 'req';
  id: number;
  method: string;
  params: unknown;
}

/** "TIMEOUT" is made by the page, never sent. */
export type BridgeErrorCode = 'UNKNOWN_METHOD' | 'BAD_PARAMS' | 'HOST_ERROR' | 'TIMEOUT';

export type BridgeResponse =
  | { kind: 'res'; id: number; ok: true; result?: unknown }
  | { kind: 'res'; id: number; ok: false; error: { code: BridgeErrorCode; message: string } };

export interface BridgeEvent {
  kind: 'evt';
  event: string;
  payload?: unknown;
}

/** How long the page waits for its save before it answers a request to close. */
export const CLOSE_FLUSH_BUDGET_MS = 1500;
/** How long a request waits that only wants all to be stored: a film may just be on its way. */
export const SAVE_FLUSH_BUDGET_MS = 30_000;
