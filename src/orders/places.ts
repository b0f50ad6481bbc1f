import type { OrderPlace, RunRecord } from './records';

export const placeId = ({ projectId = '', id, part = '' }: OrderPlace) =>
  JSON.stringify([projectId, id, part]);

/** Another account's order of the same is another order: whoever is logged in neither gets nor replaces it. */
export const orderId = ({ place, accountId = '' }: Pick<RunRecord, 'place' | 'accountId'>, wish: string) =>
  JSON.stringify([placeId(place), accountId, wish]);

/** Whether a place is that owner's: a node has those of all its parts. */
export const isOf = (place: OrderPlace, owner: OrderPlace) =>
  place.projectId === owner.projectId &&
  place.id === owner.id &&
  (owner.part === undefined || place.part === owner.part);
