/*
 * Places a host on the page for each of the account's windows. A host draws nothing until its
 * window event arrives, then mounts the window with the detail of that event. The windows come in
 * by dynamic imports, and LateDialogFailure is handed along for a load that fails.
 */
import { LateDialogFailure } from '@/kit/late/LateFailure';
import { latePart } from '@/kit/late/latePart';
import { useFeature } from '@/platform/features/FeatureConfigProvider';
import { isAccountFeatureEnabled } from '@/platform/identity';
import { platformHost } from '@/platform/platformHost';
import { RequestedWindow } from './RequestedWindow';

const AccountHub = latePart(async () => (await import('@/market/MarketHub')).MarketHub, LateDialogFailure);
const TopupDialog = latePart(
  async () => (await import('@/account/wallet/topup/TopupDialog')).TopupDialog,
  LateDialogFailure,
);
const CheckinDialog = latePart(
  async () => (await import('@/account/wallet/checkin/CheckinDialog')).CheckinDialog,
  LateDialogFailure,
);
const RebateClaimDialog = latePart(
  async () => (await import('@/account/wallet/rebates/RebateClaimDialog')).RebateClaimDialog,
  LateDialogFailure,
);
const SecurityDialog = latePart(
  async () => (await import('@/account/security/SecurityDialog')).SecurityDialog,
  LateDialogFailure,
);

const PlazaWindow = latePart(
  async () => (await import('@/market/plaza/PlazaWindow')).PlazaWindow,
  LateDialogFailure,
);

/**
 * Asked anew at each request, in place of the host's default check for an account. It stands
 * outside the component because the host's effect depends on it: a new function at every render
 * would subscribe again each time.
 */
const hasPayments = () => platformHost.capabilities.payments;

/** The account's windows, over the home as over a project. Keyed by the account, so that none outlives its login. */
export function AccountWindows() {
  // The hook has to stay on the left of &&. On the right it would be skipped whenever the account
  // check is false, which breaks React's rule of hooks.
  const hasPlaza = useFeature('template.plaza.enabled') && isAccountFeatureEnabled();
  return (
    <>
      {hasPlaza && <RequestedWindow event="orvex_open_prompt_plaza" Window={PlazaWindow} />}
      <RequestedWindow event="orvex_open_account_hub" Window={AccountHub} />
      <RequestedWindow event="orvex_open_topup" Window={TopupDialog} isAvailable={hasPayments} />
      <RequestedWindow event="orvex_open_checkin" Window={CheckinDialog} />
      <RequestedWindow event="orvex_open_rebates" Window={RebateClaimDialog} />
      <RequestedWindow event="orvex_open_account_security" Window={SecurityDialog} />
    </>
  );
}
