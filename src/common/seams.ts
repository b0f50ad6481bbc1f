/**
 * What a room needs of later rooms stands in its `neighbours.ts`, with a default for each need. A default does nothing
 * and says nothing, so a forgotten wiring would look like success: `openSeams` tells which nobody has connected.
 */
const open = new Set<string>();

export interface Seams<Neighbours> {
  /** Read a member when it is needed, not at load: it may be connected later. */
  neighbours: Readonly<Neighbours>;
  /** Answers how to put back what was there before. */
  connect(given: Partial<Neighbours>): () => void;
}

export function createSeams<Neighbours extends object>(room: string, nobody: Neighbours): Seams<Neighbours> {
  const neighbours = { ...nobody };
  function assign(given: Partial<Neighbours>) {
    Object.assign(neighbours, given);
    for (const name of Object.keys(given) as (keyof Neighbours & string)[]) {
      if (neighbours[name] === nobody[name]) open.add(`${room}.${name}`);
      else open.delete(`${room}.${name}`);
    }
  }
  assign(nobody);
  return {
    neighbours,
    connect(given) {
      const names = Object.keys(given) as (keyof Neighbours)[];
      const before = Object.fromEntries(names.map(name => [name, neighbours[name]])) as Partial<Neighbours>;
      assign(given);
      return () => assign(before);
    },
  };
}

/** The seams of the loaded rooms that still hold their default, as "room.name". */
export function openSeams(): string[] {
  return [...open].sort();
}
