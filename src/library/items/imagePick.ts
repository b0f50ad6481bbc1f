/** The item of an element edit that waits for a picture from the library. */
export interface ImagePick {
  nodeId: string;
  itemId: string;
}

let pending: ImagePick | undefined;

export function setPendingImagePick(pick: ImagePick | undefined): void {
  pending = pick;
}

export const hasPendingImagePick = () => pending !== undefined;

/** A pick is answered once. */
export function takePendingImagePick(): ImagePick | undefined {
  const pick = pending;
  pending = undefined;
  return pick;
}
