import { useRef, useState } from 'react';
import { toast } from '@/kit/dialogs/toast';
import { referralChanges } from '../changes';

/** One write at a time, which says how it went. Answers whether it went well. */
export function useSaving() {
  const [isSaving, setSaving] = useState(false);
  const isRunning = useRef(false);
  async function save(write: () => Promise<unknown>, done: string, failure: string): Promise<boolean> {
    if (isRunning.current) return false;
    isRunning.current = true;
    setSaving(true);
    try {
      await write();
      toast.success(done);
      return true;
    } catch (error) {
      toast.failure(failure, error);
      return false;
    } finally {
      isRunning.current = false;
      setSaving(false);
      // Sent also after a failure: the site may have saved it, and only its answer got lost.
      referralChanges.call();
    }
  }
  return { isSaving, save };
}
