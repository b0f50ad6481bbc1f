/** Asks the studio for the port, when the agent's page has begun. */
export const agentHello = 'tavrel-agent-hello';
/** Brings it. */
export const agentWelcome = 'tavrel-agent-welcome';

const hostActions = [
  'back',
  'fullscreen',
  'plugins',
  'restart',
  'logs',
  'sidebar-open',
  'sidebar-close',
  'canvas-allow',
  'canvas-deny',
  'open-tutorials',
  'reload',
] as const;

/** What the agent's page may ask of its workspace. */
export type QelHostAction = (typeof hostActions)[number];

export interface QelCanvasAccess {
  /** Agents may act on canvases at all. */
  remote: boolean;
  /** The user lets this one. */
  user: boolean;
}

export interface QelThemePayload {
  colorScheme: 'dark' | 'light';
  themeLabel: string;
  /** By the names of their custom properties. */
  tokens: Record<string, string>;
}

/** What the studio tells the agent's page. Each message carries the whole present value. */
export interface AgentPageNews {
  'tq:canvas-access': QelCanvasAccess;
  'tq:feature-tutorials': { available: boolean };
  'tq:entry-flags': Record<string, boolean>;
  'tq:theme': QelThemePayload;
  /** The page answers that it is there. */
  'tq:ping': null;
}

/** What the agent's page sends: a channel and its arguments. */
export interface AgentPageMessage {
  channel:
    | 'tq:frame-ready'
    | 'tq:host-action'
    | 'tq:host-focus-node'
    | 'tq:open-link'
    | 'tq:alive'
    | 'tq:focus';
  args: unknown[];
}
