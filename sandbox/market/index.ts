/*
 * Registers the plaza's routes on the shared context and then makes sure that there is something
 * to see.
 */
import type { SandboxContext } from '../context';
import { fillPlaza } from './fill';
import { addMarketPracticeRoutes } from './practice';
import { addStyleRoutes } from './styles';
import { addTradeRoutes } from './trades';
import { addTradeWalletRoutes } from './wallet';
import { addWorkRoutes } from './works';

/** The creation plaza. A newcomer finds some works there. */
export function addMarketRoutes(context: SandboxContext): void {
  addWorkRoutes(context);
  addTradeRoutes(context);
  addStyleRoutes(context);
  addTradeWalletRoutes(context);
  addMarketPracticeRoutes(context);
  // Works that are already there are kept and nothing is added. The 48 include 8 at a fixed price
  // and 6 in auctions.
  if (context.market.works.size === 0) fillPlaza(context, context.address, 48);
}
