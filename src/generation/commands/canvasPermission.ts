import { readSetting, settingsKeys, writeSetting } from '@/common/settings';
import { getCurrentConfigs } from '@/platform/features/currentConfigs';

const changeSignal = 'tq-qel-canvas-allowed-change';

/** Commands that cost money. The agent may use them only while both switches are on. */
export const QEL_CANVAS_GATED_COMMANDS: ReadonlySet<string> = new Set(['generate', 'nodeAction']);

/** Holds when the store doesn't: an agent that was told to stop must not go on spending. */
let choice: boolean | undefined;

export const isQelCanvasRemoteEnabled = (): boolean => getCurrentConfigs()['qelCanvas.enabled'] === true;

export const isQelCanvasUserAllowed = (): boolean =>
  choice ?? readSetting(settingsKeys.agentCanvasAllowed) !== '0';

export function setQelCanvasUserAllowed(allowed: boolean): void {
  const isStored = writeSetting(settingsKeys.agentCanvasAllowed, allowed ? '1' : '0');
  choice = isStored ? undefined : allowed;
  window.dispatchEvent(new Event(changeSignal));
}

/** Answers how to stop listening. */
export function subscribeQelCanvasAllowed(listener: () => void): () => void {
  window.addEventListener(changeSignal, listener);
  return () => window.removeEventListener(changeSignal, listener);
}
