import { useStore } from 'zustand';
import { useShallow } from 'zustand/shallow';
import type { CardState } from '../records';
import type { Card } from '../state/card';

/** Selects some fields of a card. The component is drawn again only when one of them changes. */
export function useCardState<Field extends keyof CardState>(
  card: Card,
  ...fields: Field[]
): Pick<CardState, Field> {
  const pick = (state: CardState) => Object.fromEntries(fields.map(field => [field, state[field]]));
  return useStore(card.store, useShallow(pick)) as Pick<CardState, Field>;
}
