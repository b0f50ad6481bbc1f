import type { SandboxContext } from '../context';
import { addReferralRoutes } from './centre';
import { addOwnCodeRoutes } from './codes';
import { addPromoterRoutes } from './promoters';
import { addRegisterRoutes } from './register';

/** Inviting others: links, codes, promoters, and what the invited bring in. */
export function addInviteRoutes(context: SandboxContext): void {
  addReferralRoutes(context);
  addPromoterRoutes(context);
  addOwnCodeRoutes(context);
  addRegisterRoutes(context);
}
