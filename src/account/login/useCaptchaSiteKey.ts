import { platformHost } from '@/platform/platformHost';
import { useLoader } from '../useLoader';

const readSiteKey = async () => (await platformHost.auth.sessionConfig?.())?.turnstileSiteKey ?? undefined;

/** The captcha that the browser edition's back end asks for; nothing in the desktop edition. */
export const useCaptchaSiteKey = (): string | undefined => useLoader(readSiteKey).data;
