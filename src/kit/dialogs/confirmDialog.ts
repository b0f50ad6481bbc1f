import { createListeners } from '@/common/listeners';
import type { ConfirmOptions, ConfirmResult } from './events';

export interface Question {
  options: ConfirmOptions;
  settle(result: ConfirmResult): void;
}

const questions = createListeners<[Question]>();
let announceHost = () => {};
const hostReady = new Promise<void>(resolve => {
  announceHost = resolve;
});

/** For the page's one dialog, which shows the questions. Answers how to stop. */
export function answerQuestions(answer: (question: Question) => void): () => void {
  announceHost();
  return questions.add(answer);
}

/** Asks the user; true only when the confirm button is pressed. Questions asked together come one after the other. */
export async function confirmDialog(options: ConfirmOptions): Promise<boolean> {
  return (await chooseDialog(options)) === 'confirm';
}

/** Asks a question with up to three answers (`altLabel`). During the page's start it waits until it can be shown. */
export async function chooseDialog(options: ConfirmOptions): Promise<ConfirmResult> {
  await hostReady;
  return new Promise(settle => questions.call({ options, settle }));
}
