import { create } from 'zustand';

/** While this version may not be used, the block screen stands in place of the studio. */
export const useUpgradeBlock = create(() => ({ isBlocked: false }));

/** A script of the page didn't come: in the browser edition, mostly because a newer build has replaced it. */
export const useLoadFailure = create(() => ({ hasFailed: false }));
window.addEventListener('vite:preloadError', () => useLoadFailure.setState({ hasFailed: true }));
