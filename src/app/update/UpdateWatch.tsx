import { type ComponentType, useEffect, useState } from 'react';
import { create } from 'zustand';

/** While this version may not be used, the block screen stands in place of the studio. */
export const useUpgradeBlock = create(() => ({ isBlocked: false }));

/** A script of the page didn't come: in the browser edition, mostly because a newer build has replaced it. */
export const useLoadFailure = create(() => ({ hasFailed: false }));
window.addEventListener('vite:preloadError', () => useLoadFailure.setState({ hasFailed: true }));

/** All that concerns updates. Its code comes after the first frame. */
export function UpdateWatch() {
  const [screens, setScreens] = useState<{ UpdateScreens: ComponentType }>();
  useEffect(() => {
    const idle = requestIdleCallback(() => import('./UpdateScreens').then(setScreens, () => {}), {
      timeout: 1000,
    });
    return () => cancelIdleCallback(idle);
  }, []);
  return screens && <screens.UpdateScreens />;
}
