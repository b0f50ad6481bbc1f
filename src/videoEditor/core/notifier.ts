/** Listeners are called in the order in which they were added. */
export class Listeners<Arguments extends unknown[] = []> {
  private readonly listeners = new Set<(...values: Arguments) => void>();

  /** Answers how to remove the listener. */
  readonly add = (listener: (...values: Arguments) => void): (() => void) => {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  };

  call(...values: Arguments): void {
    for (const listener of [...this.listeners]) {
      if (this.listeners.has(listener)) listener(...values);
    }
  }
}

/** Tells that its state has changed, never how: listeners read it back through the getters. */
export class Notifier {
  private readonly changeListeners = new Listeners();
  private changes = 0;

  readonly subscribe = this.changeListeners.add;

  /** Rises with every notice, so that a reader can tell whether what it derived is still current. */
  readonly getRevision = (): number => this.changes;

  protected notify(): void {
    this.changes++;
    this.changeListeners.call();
  }
}
