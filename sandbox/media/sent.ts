/** The bytes of a medium that a caller sent along, by the place under which the shelf keeps it. */
export type ReadSent = (place: string | undefined) => Promise<Uint8Array | undefined>;
