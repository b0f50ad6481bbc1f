import { useRef, useState } from 'react';
import { wait } from '@/common/async';
import { errorMessage } from '@/common/errors';
import { sendWindowEvent } from '@/common/windowEvents';
import { announceBalanceChange } from '../balance/credits';
import { formatCount, formatYuan } from '../currency';
import { claimRebates } from './rebateApi';

export type ClaimState = 'busy' | 'popping' | 'failed' | 'collected';

const popMs = 600;

/** The claims of one open dialog, by leg id. A leg is sent again only after a refusal. */
export function useRebateClaims() {
  const [states, setStates] = useState<Record<string, ClaimState>>({});
  const [collected, setCollected] = useState(0);
  const [error, setError] = useState<string>();
  const sent = useRef(new Set<string>());

  async function claim(legIds: string[], send: () => Promise<number>) {
    const ids = legIds.filter(id => !sent.current.has(id));
    if (ids.length === 0) return;
    const mark = (state: ClaimState) =>
      setStates(last => ({ ...last, ...Object.fromEntries(ids.map(id => [id, state])) }));
    for (const id of ids) sent.current.add(id);
    mark('busy');
    setError(undefined);
    try {
      const quota = await send();
      setCollected(sum => sum + quota);
      mark('popping');
      await wait(popMs);
      mark('collected');
    } catch (failure) {
      for (const id of ids) sent.current.delete(id);
      mark('failed');
      setError(errorMessage(failure, '领取失败'));
    }
    // After a failure too: the claim may have arrived although its answer didn't.
    announceBalanceChange();
    sendWindowEvent('orvex_rebates_changed');
  }

  return {
    states,
    error,
    notice: collected > 0 ? `已领取 ${formatCount(collected)} 额度（${formatYuan(collected)}）` : undefined,
    claimOne: (legId: string) => claim([legId], () => claimRebates(legId)),
    claimAll: (legIds: string[]) => claim(legIds, claimRebates),
  };
}
