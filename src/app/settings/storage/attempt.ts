import { useState } from 'react';
import { toast } from '@/kit/dialogs/toast';

/** Runs what the user asked for, one thing at a time. `busyWith` is the failure text of what runs, which names it. */
export function useAttempt() {
  const [busyWith, setBusyWith] = useState<string>();
  async function attempt(failure: string, work: () => Promise<unknown>): Promise<void> {
    if (busyWith) return;
    setBusyWith(failure);
    await work().catch(error => toast.failure(failure, error));
    setBusyWith(undefined);
  }
  return { busyWith, attempt };
}
