import { platformHost } from '@/platform/platformHost';
import { requestedWindow } from './requestedWindow';

const TopupHost = requestedWindow(
  'orvex_open_topup',
  async () => (await import('@/account/wallet/topup/TopupDialog')).TopupDialog,
  () => platformHost.capabilities.payments,
);

/** The account's windows, over the home as over a project. Keyed by the account, so that none outlives its login. */
export function AccountWindows() {
  return <TopupHost />;
}
