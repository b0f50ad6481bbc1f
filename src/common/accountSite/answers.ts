import { errorMessage } from '../errors';
import { isRecord } from '../isRecord';
import type { Log } from '../log';
import { isUsableText } from '../texts';
import { friendlyAccountError } from './accountErrors';

export interface Refusal {
  success: false;
  message: string;
}

export const refuse = (message: string): Refusal => ({ success: false, message });

/** Runs a handler whose every failure is an answer: the log gets its text, the user gets advice. */
export async function answering<Answer>(
  log: Log,
  what: string,
  work: () => Promise<Answer>,
): Promise<Answer | Refusal> {
  try {
    return await work();
  } catch (error) {
    log.error(what, error);
    return refuse(friendlyAccountError(errorMessage(error, '网络请求失败')));
  }
}

/** A site answer's `message`, or the fall-back when it has none. */
export function messageOf(answer: unknown, fallback = ''): string {
  return isRecord(answer) && typeof answer.message === 'string' && answer.message ? answer.message : fallback;
}

/** The `data` of a successful answer, when it is a record. */
export function dataOf(answer: unknown): Record<string, unknown> | undefined {
  return isRecord(answer) && answer.success === true && isRecord(answer.data) ? answer.data : undefined;
}

/** The value when it is one of the choices, else the fall-back. */
export function choiceOf<Choice extends string>(
  choices: readonly Choice[],
  value: unknown,
  fallback: Choice,
): Choice {
  return choices.find(choice => choice === value) ?? fallback;
}

/** What the page needs to show a code and to ask for it, or nothing when the site left a part out. */
export function scanSessionOf({ scene, qrUrl }: Record<string, unknown>) {
  return isUsableText(scene) && isUsableText(qrUrl) ? { scene, qrUrl } : undefined;
}
