/** Definitions by key, in the order in which they were first registered. */
export class DefinitionRegistry<Definition> {
  private readonly definitions = new Map<string, Definition>();

  constructor(private readonly entityName: string) {}

  register({ key, definition }: { key: string; definition: Definition }): void {
    this.definitions.set(key, definition);
  }

  has(key: string): boolean {
    return this.definitions.has(key);
  }

  get(key: string): Definition {
    const definition = this.definitions.get(key);
    if (definition === undefined) throw new Error(`Unknown ${this.entityName}: ${key}`);
    return definition;
  }

  getAll(): Definition[] {
    return [...this.definitions.values()];
  }
}
