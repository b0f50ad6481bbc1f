import type { ChannelRegistry } from './channels';
import { registerCloudStorageHandlers } from './cloud/family';
import { registerGatewayFamily } from './gateway/family';
import type { HostServices } from './services';

type Family = (channels: ChannelRegistry, services: HostServices) => void;

/** Every handler family. Each registers once, in the same step that makes the main window. */
export const families: readonly Family[] = [registerGatewayFamily, registerCloudStorageHandlers];
