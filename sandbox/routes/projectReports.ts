import type { SandboxContext } from '../context';
import { succeed } from '../site/access';
import { createAdminAccess } from '../site/adminAccess';

/** Takes the studio's reports about projects: that there is a new one, and where its media came from. */
export function addProjectReportRoutes({ router, site }: SandboxContext): void {
  const { signed } = createAdminAccess(site);
  for (const name of ['register', 'originality']) {
    const answer = signed(request => {
      site.reports = [...site.reports.slice(-99), { path: request.path, report: request.json() }];
      return succeed();
    });
    router.on(`POST /api/projects/${name}`, answer);
  }
}
