const holders = new Set<() => unknown>();

/** For records that a full database may leave in this page alone. */
export const joinHeldRecords = (read: () => unknown) => void holders.add(read);

export const heldRecords = (): unknown[] => [...holders].map(read => read());
