import { sendWindowEvent } from '@/common/windowEvents';
import type { ConfirmOptions, ConfirmResult } from './events';

let announceHost = () => {};
const hostReady = new Promise<void>(resolve => {
  announceHost = resolve;
});

/** Called by the dialog's host once it listens. */
export const markConfirmHostReady = () => announceHost();

/** Asks the user; true only when the confirm button is pressed. Questions asked together come one after the other. */
export async function confirmDialog(options: ConfirmOptions): Promise<boolean> {
  return (await chooseDialog(options)) === 'confirm';
}

/** Asks a question with up to three answers (`altLabel`). During the page's start it waits until it can be shown. */
export async function chooseDialog(options: ConfirmOptions): Promise<ConfirmResult> {
  await hostReady;
  return new Promise(settle => sendWindowEvent('global-confirm', { options, settle }));
}
