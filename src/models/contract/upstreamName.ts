import { installationAddresses } from '@/common/installation';

/** What this installation's gateways call the model that the studio was built to know under this name. */
export function upstreamName(name: string): string {
  return installationAddresses().upstreamNames?.[name] ?? name;
}
