import { useLoader } from '@/account/useLoader';
import { platformHost } from '@/platform/platformHost';

const readVersion = async () => (await platformHost.shell.getModuleVersion()).appVersion;

/** The application's version as the host knows it; empty until it has answered. */
export const useAppVersion = (): string => useLoader(readVersion).data ?? '';
