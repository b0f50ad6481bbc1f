/** How the agent runtime reads and changes the open canvas. The host checks each command and hands it to the page. */
export interface CanvasCommand {
  type: 'canvas.command';
  id: string;
  v: 1;
  name: string;
  args: unknown;
  timeoutMs?: number;
  /** Added by the host: the project beside which the user talks to the agent. */
  projectId?: string | null;
}

export type CanvasCommandErrorCode =
  | 'REJECTED'
  | 'CANVAS_NOT_READY'
  | 'UNKNOWN_COMMAND'
  | 'INVALID_ARGS'
  | 'NODE_NOT_FOUND'
  | 'NEED_MODEL'
  | 'NEED_PARAMS'
  | 'TIMEOUT'
  | 'INTERNAL';

export type CanvasCommandReply = { v: 1; id: string } & (
  | { ok: true; result: unknown }
  | { ok: false; error: { code: CanvasCommandErrorCode; message: string; data?: unknown } }
);

/** Accepts the ids that the canvas gives to nodes and groups, and nothing that could pass for a path. */
export const canvasNodeIdPattern = /^(node|group)-[\w-]{1,80}$/;
