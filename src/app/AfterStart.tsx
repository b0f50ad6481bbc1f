import { type ComponentType, useEffect, useState } from 'react';

/** What comes up without being asked for. Its code loads once the home has drawn and has nothing to do. */
export function AfterStart() {
  const [loaded, setLoaded] = useState<{ UnaskedScreens: ComponentType }>();
  useEffect(() => {
    const load = () => import('./UnaskedScreens').then(setLoaded, () => {});
    const idle = requestIdleCallback(load, { timeout: 1000 });
    return () => cancelIdleCallback(idle);
  }, []);
  return loaded && <loaded.UnaskedScreens />;
}
