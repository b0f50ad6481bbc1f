import { vi } from 'vitest';
import { submitPaid } from '@/models/transport/deliveryOutcome';
import type { OrderKind, OrderPayment } from '@/orders/records';
import { type orderDevice, somePlace } from './orderBook';

export const signal = () => new AbortController().signal;

export const once = <Args extends unknown[]>(mock: unknown, act: (...args: Args) => unknown) =>
  vi.mocked(mock as (...args: Args) => unknown).mockImplementationOnce(act);

/** An upstream that counts what it charges, and the way to order and fetch a film there. */
export function upstream() {
  const charged: string[] = [];
  const film: OrderKind<string, string> = {
    name: 'test.film',
    collect: vi.fn(async task => `https://cdn/${task}`),
    keep: vi.fn(async link => link.replace('https://cdn/', 'asset://')),
  };
  const answer = vi.fn(async (payment: OrderPayment, task: string) => payment.accepted(task));
  return {
    charged,
    film,
    /** What happens after the upstream has taken the order. */
    answer,
    wish: (wish = 'film') => ({
      wish,
      send: (payment: OrderPayment) =>
        submitPaid(payment.order, async () => {
          charged.push(payment.apiKey);
          await answer(payment, `task-${charged.length}`);
          return undefined;
        }),
    }),
  };
}

export type Upstream = ReturnType<typeof upstream>;
export type Page = ReturnType<ReturnType<typeof orderDevice>['openPage']>;

/** Makes a film for `somePlace`. */
export const make = ({ book }: Page, { film, wish }: Upstream, isResumed = false, what?: string) =>
  book.during(somePlace, { signal: signal(), isResumed }, run => run.order(film, wish(what)));
