import type { SandboxContext } from '../context';
import { succeed } from '../site/access';
import { createAdminAccess } from '../site/adminAccess';

/** The style plaza learns that one of its styles was put on a canvas. */
export function addStyleRoutes({ router, site }: SandboxContext): void {
  const { signed } = createAdminAccess(site);
  router.on(
    'POST /api/styles/:id/use',
    signed(() => succeed()),
  );
}
