import { sendWindowEvent } from '@/common/windowEvents';
import type { ConfirmOptions, ConfirmResult } from './events';

/** Asks the user; true only when the confirm button is pressed. Questions asked together come one after the other. */
export async function confirmDialog(options: ConfirmOptions): Promise<boolean> {
  return (await chooseDialog(options)) === 'confirm';
}

/** Asks a question with up to three answers (`altLabel`). */
export function chooseDialog(options: ConfirmOptions): Promise<ConfirmResult> {
  return new Promise(settle => sendWindowEvent('global-confirm-choice', { options, settle }));
}
