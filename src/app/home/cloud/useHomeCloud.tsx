/*
 * Gives the home its cloud state and a ready element to render, while it keeps which project's
 * menu is open and whether the panel is. The layer's code is imported separately, and without a
 * running sync no layer is made.
 */
import { Suspense, useState } from 'react';
import { latePart } from '@/kit/late/latePart';
import { useProjectSync } from '@/projects/cloudSync';
import type { CloudMenuPlace } from './HomeCloudLayer';

const HomeCloudLayer = latePart(async () => (await import('./HomeCloudLayer')).HomeCloudLayer);

/** The home's face of the project sync. It shows nothing while that doesn't run. */
export function useHomeCloud() {
  const { sync, statuses } = useProjectSync();
  const [menu, setMenu] = useState<CloudMenuPlace>();
  const [isPanelOpen, setPanelOpen] = useState(false);
  return {
    enabled: sync !== undefined,
    statuses,
    menuId: menu?.open ? menu.projectId : null,
    // Asking again for the project whose menu is open closes it; asking for another project moves
    // the menu there. A closed menu keeps its project and anchor.
    openMenu: (projectId: string, anchor: Element) =>
      setMenu({ projectId, anchor, open: !(menu?.open && menu.projectId === projectId) }),
    openPanel: () => setPanelOpen(true),
    layer: sync && (
      <Suspense>
        <HomeCloudLayer
          sync={sync}
          menu={menu}
          menuStatus={menu && statuses.get(menu.projectId)}
          onCloseMenu={() => setMenu(place => place && { ...place, open: false })}
          isPanelOpen={isPanelOpen}
          onClosePanel={() => setPanelOpen(false)}
        />
      </Suspense>
    ),
  };
}
