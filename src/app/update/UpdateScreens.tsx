import { platformHost } from '@/platform/platformHost';
import { BlockScreen } from './BlockScreen';
import { UpdateDialog } from './UpdateDialog';
import { useForceUpgrade } from './useForceUpgrade';
import { WebUpdateBanner } from './WebUpdateBanner';

export function UpdateScreens() {
  const { info, webUpdate, retry } = useForceUpgrade();
  if (info) return <BlockScreen info={info} onRetry={retry} />;
  return platformHost.kind === 'web' ? <WebUpdateBanner update={webUpdate} /> : <UpdateDialog />;
}
