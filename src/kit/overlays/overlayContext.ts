import { createContext, useContext } from 'react';

interface OverlayContext {
  /** The popovers around this place, by id and separated by blanks: a press here is a press inside each of them. */
  popovers: string;
  /** The lowest layer on which something opened here isn't hidden by the dialog around it. */
  minLayer: number;
}

export const OverlayContext = createContext<OverlayContext>({ popovers: '', minLayer: 0 });

export const useOverlayContext = () => useContext(OverlayContext);
