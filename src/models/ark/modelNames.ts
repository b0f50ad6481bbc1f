import { errorCode } from '@/common/errors';
import { classifyDeliveryOutcome } from '../transport/deliveryOutcome';

const isUnknownName = (error: unknown) =>
  classifyDeliveryOutcome(error) === 'rejected' && /InvalidEndpointOrModel/.test(errorCode(error) ?? '');

/**
 * Orders under the first of a model's names that the account knows. Any other refusal is about the request, and would be
 * the same under the next name.
 */
export async function orderUnderKnownName<Result>(
  names: readonly string[],
  order: (name: string) => Promise<Result>,
): Promise<Result> {
  let refusal: unknown;
  for (const name of names) {
    try {
      return await order(name);
    } catch (error) {
      refusal ??= error;
      if (!isUnknownName(error)) throw error;
    }
  }
  throw refusal;
}
