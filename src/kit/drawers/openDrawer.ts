import { create } from 'zustand';

/** The drawer at the right edge that is open, by its id. One is open at a time, so opening one closes the other. */
const useOpenDrawer = create<{ id: string | null }>(() => ({ id: null }));

export const openSideDrawer = (id: string): void => useOpenDrawer.setState({ id });

/** Does nothing when another drawer has taken its place. */
export function closeSideDrawer(id: string): void {
  if (isSideDrawerOpen(id)) useOpenDrawer.setState({ id: null });
}

/** For another panel at the right edge: it takes its turn with the drawers. Answers how to give the place free. */
export function takeDrawerPlace(id: string, onTaken: () => void): () => void {
  openSideDrawer(id);
  const stop = useOpenDrawer.subscribe(open => open.id !== id && onTaken());
  return () => {
    stop();
    closeSideDrawer(id);
  };
}

const isSideDrawerOpen = (id: string): boolean => useOpenDrawer.getState().id === id;

export const useIsSideDrawerOpen = (id: string): boolean => useOpenDrawer(open => open.id === id);
