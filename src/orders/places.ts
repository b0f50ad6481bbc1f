import type { OrderPlace, RunRecord } from './records';

export const placeId = ({ projectId = '', id, part = '' }: OrderPlace) =>
  JSON.stringify([projectId, id, part]);

/** Another account's order of the same is another order: whoever is logged in neither gets nor replaces it. */
export const orderId = ({ place, accountId = '' }: Pick<RunRecord, 'place' | 'accountId'>, wish: string) =>
  JSON.stringify([placeId(place), accountId, wish]);

/** With what the ids of all orders of a place begin: of a node, without a part, those of all its parts. */
export function stemOf({ projectId = '', id, part }: OrderPlace): string {
  const names = JSON.stringify(part === undefined ? [projectId, id] : [projectId, id, part]);
  const stem = part === undefined ? `${names.slice(0, -1)},` : names;
  return JSON.stringify([stem]).slice(0, -2);
}

/** Whether a place is that owner's: a node has those of all its parts. */
export const isOf = (place: OrderPlace, owner: OrderPlace) =>
  place.projectId === owner.projectId &&
  place.id === owner.id &&
  (owner.part === undefined || place.part === owner.part);
