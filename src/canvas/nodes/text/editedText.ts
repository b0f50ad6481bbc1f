import { create } from 'zustand';

/** The text node that is being edited: its format bar stands where other bars would. */
export const editedTextStore = create<string | null>(() => null);
