import { createListeners } from '@/common/listeners';

/** Tells that its state has changed, never how: listeners read it back through the getters. */
export class Notifier {
  private readonly changeListeners = createListeners();
  private changes = 0;

  readonly subscribe = this.changeListeners.add;

  /** Rises with every notice, so that a reader can tell whether what it derived is still current. */
  readonly getRevision = (): number => this.changes;

  protected notify(): void {
    this.changes++;
    this.changeListeners.call();
  }
}
