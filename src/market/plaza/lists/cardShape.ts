import { createContext } from 'react';

/** Tells the list that a card has learnt the shape of its cover. */
export const CardShape = createContext<{ reshape(element: Element): void } | null>(null);
