import type { GatewayPlaces } from '@/common/bridge/roads';
import type { InstallationAddresses } from '@/common/installation';

/** Facts that the host writes in front of each of its scripts in the page. */
export interface StartupFacts {
  platform: string;
  installation: InstallationAddresses;
  gateway: GatewayPlaces;
  /** Comes before an address of the gateway to read its answer; a number stands for "*". */
  gatewayRoad: string;
  /** The page stands in the studio's own window, not in a browser that the user opened. */
  hasWindow: boolean;
  /** The window has no title bar but the page's. */
  isFrameless: boolean;
}

declare global {
  const tavrelFacts: StartupFacts;
}
