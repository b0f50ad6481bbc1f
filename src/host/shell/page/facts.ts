import type { GatewayPlaces } from '@/common/bridge/roads';
import type { InstallationAddresses } from '@/common/installation';

/** What the host tells its scripts in the page. It writes them in front of each script. */
export interface StartupFacts {
  platform: string;
  installation: InstallationAddresses;
  gateway: GatewayPlaces;
}

declare global {
  const tavrelFacts: StartupFacts;
}
