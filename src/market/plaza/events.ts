/** A place in the plaza's window. */
export interface PlazaRequest {
  tab?: PlazaTab;
  /** Opens this work over the list. */
  work?: string;
  /** Opens the work that is up in this auction. */
  auction?: string;
}

export type PlazaTab = 'free' | 'fixed' | 'auction' | 'style';
