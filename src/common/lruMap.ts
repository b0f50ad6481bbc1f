/** A map that forgets what was not used for the longest time once it holds more than `limit` entries. */
export class LruMap<Key, Value> {
  private readonly entries = new Map<Key, Value>();

  constructor(
    private readonly limit: number,
    private readonly onForget?: (value: Value, key: Key) => void,
  ) {}

  get size(): number {
    return this.entries.size;
  }

  has(key: Key): boolean {
    return this.entries.has(key);
  }

  get(key: Key): Value | undefined {
    if (!this.entries.has(key)) return undefined;
    const value = this.entries.get(key) as Value;
    this.entries.delete(key);
    this.entries.set(key, value);
    return value;
  }

  set(key: Key, value: Value): void {
    this.entries.delete(key);
    this.entries.set(key, value);
    while (this.entries.size > this.limit) this.delete(this.entries.keys().next().value as Key);
  }

  delete(key: Key): boolean {
    const value = this.entries.get(key) as Value;
    const had = this.entries.delete(key);
    if (had) this.onForget?.(value, key);
    return had;
  }

  /** Oldest use first. */
  [Symbol.iterator](): IterableIterator<[Key, Value]> {
    return this.entries[Symbol.iterator]();
  }

  clear(): void {
    for (const key of [...this.entries.keys()]) this.delete(key);
  }
}
