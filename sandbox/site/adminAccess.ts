import { json, type SandboxReply, type SandboxRequest } from '../router';
import { signatureFault } from '../signature';
import { userOf } from './access';
import type { SiteState, SiteUser } from './state';

export const adminFailure = (status: number, code: string, message: string) =>
  json({ success: false, code, message }, status);

/** The back end's clock in Unix seconds. */
export const adminNow = (site: SiteState) => Math.floor(Date.now() / 1000) + site.adminClockOffsetSec;

/** Wraps the admin back end's routes: `signed` for this studio's signature, `forAccount` for an account's token too. */
export function createAdminAccess(site: SiteState) {
  const usedNonces = new Set<string>();

  const signed = (handler: (request: SandboxRequest) => SandboxReply) => (request: SandboxRequest) => {
    const fault = signatureFault(request, { now: adminNow(site), usedNonces });
    return fault ? json({ success: false, ...fault }, 401) : handler(request);
  };

  const forAccount = (handler: (user: SiteUser, request: SandboxRequest) => SandboxReply) =>
    signed(request => {
      const user = userOf(site, request);
      return user ? handler(user, request) : adminFailure(401, 'INTROSPECT_REJECTED', '登录状态已失效');
    });

  return { signed, forAccount };
}
