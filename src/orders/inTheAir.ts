import { countLocked, holdJobLock } from '@/storage/jobLock';

const lock = 'order-in-the-air';

/** Each holds a lock, by which other windows know of it. */
class InTheAir extends Set<string> {
  private readonly locks = new Map<string, () => void>();

  override add(id: string): this {
    if (!this.has(id)) this.locks.set(id, holdJobLock(lock));
    return super.add(id);
  }

  override delete(id: string): boolean {
    this.locks.get(id)?.();
    this.locks.delete(id);
    return super.delete(id);
  }
}

/**
 * The orders that only this page knows the outcome of: their upstream answers with the result itself, or hasn't named a
 * task yet. They are lost when the page ends, though they may be charged.
 */
export const inTheAir: Set<string> = new InTheAir();

/** How many orders of all windows are in the air. */
export const countInTheAir = (): Promise<number> => countLocked(lock);
