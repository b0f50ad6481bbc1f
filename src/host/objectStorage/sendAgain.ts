import { wait } from '@/common/async';
import { lowLevelErrorCode, provesNoDelivery } from '@/common/networkFaults';

/**
 * For uploads, which cost nothing: what breaks off is sent once more, as soon as there is a network again. A computer
 * that wakes finds its connections gone, and gets a network after some seconds.
 */
export async function sendAgain<Answer extends { success: boolean; error?: string }>(
  send: () => Promise<Answer>,
  pausesMs: readonly number[] = [1000, 5000, 15_000],
): Promise<Answer> {
  const codeOf = ({ success, error = '' }: Answer) => (success ? undefined : lowLevelErrorCode(error));
  let answer = await send();
  let code = codeOf(answer);
  // Refused, or offline from the beginning.
  if (!code || provesNoDelivery(code)) return answer;
  for (const pause of pausesMs) {
    await wait(pause);
    answer = await send();
    code = codeOf(answer);
    if (!code || !provesNoDelivery(code)) break;
  }
  return answer;
}
