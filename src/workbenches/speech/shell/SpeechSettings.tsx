import { type ReactNode, useEffect } from 'react';
import { createPortal } from 'react-dom';
import { createStore, useStore } from 'zustand';

/** The column beside the pages, and how many pages have something for it now. */
export const settingsColumn = createStore<{ element: HTMLElement | null; users: number }>(() => ({
  element: null,
  users: 0,
}));

const addUser = (step: 1 | -1) => settingsColumn.setState(({ users }) => ({ users: users + step }));

/** Puts a page's settings into the column while the page is on screen. */
export function SpeechSettings({ active, children }: { active: boolean; children: ReactNode }) {
  const element = useStore(settingsColumn, column => column.element);
  useEffect(() => {
    if (!active) return;
    addUser(1);
    return () => addUser(-1);
  }, [active]);
  return active && element ? createPortal(children, element) : null;
}
