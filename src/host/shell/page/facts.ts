import type { GatewayPlaces } from '@/common/bridge/roads';
import type { InstallationAddresses } from '@/common/installation';

/** What the host tells its scripts in the page. It writes them in front of each script. */
export interface StartupFacts {
  platform: string;
  installation: InstallationAddresses;
  gateway: GatewayPlaces;
  /** Comes before an address of the gateway to read its answer; a number stands for "*". */
  gatewayRoad: string;
  /** The page stands in the studio's own window, not in a browser that the user opened. */
  hasWindow: boolean;
  /** That window has no title bar but the page's. */
  isFrameless: boolean;
}

declare global {
  const tavrelFacts: StartupFacts;
}
