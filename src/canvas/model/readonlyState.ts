import { createListeners } from '@/common/listeners';
import { toast } from '@/kit/dialogs/toast';

/** Who else writes the open project: another tab that holds its lock, another device, or a newer studio alone. */
export type ReadonlyReason = 'tab' | 'device' | 'newer';

const warnings: Record<ReadonlyReason, string> = {
  tab: '该项目已在另一个标签页打开，此处为只读',
  device: '该项目正在另一台设备上编辑，此处为只读',
  newer: '项目由较新版本的 Tavrel 保存，请先更新 Tavrel，此处为只读',
};

let reason: ReadonlyReason | null = null;
const listeners = createListeners();

export const subscribeToReadonly = listeners.add;

export function setProjectReadonly(isReadonly: boolean, why: ReadonlyReason = 'tab'): void {
  const next = isReadonly ? why : null;
  if (next === reason) return;
  reason = next;
  if (isReadonly) document.body.dataset.projectReadonly = 'true';
  else delete document.body.dataset.projectReadonly;
  listeners.call();
}

export function projectReadonlyReason(): ReadonlyReason | null {
  return reason;
}

/** Why the open project can't be changed; nothing while it can. */
export const readonlyWarning = () => (reason ? warnings[reason] : undefined);

/** Whether the canvas is read-only, without a message: for checks that no user action asked for. */
export function peekCanvasReadonly(): boolean {
  return reason !== null;
}

/** Every change that the user asks for checks this first; when it may not be made, the user reads why. */
export function isCanvasReadonly(): boolean {
  if (reason) toast.warning(warnings[reason]);
  return reason !== null;
}
