import { installationAddresses } from '@/common/installation';

/** The name by which this installation's gateways know a model. `name` is the one that the studio was built with. */
export function upstreamName(name: string): string {
  return installationAddresses().upstreamNames?.[name] ?? name;
}
