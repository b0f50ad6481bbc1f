import { Suspense } from 'react';
import { LateNothing } from '@/kit/late/LateFailure';
import { latePart } from '@/kit/late/latePart';
import { useAuthState } from '../authState';
import { useLoader } from '../useLoader';
import { userService } from '../userService';
import { useSiteStatus } from '../useSiteStatus';

const SecurityDialog = latePart(async () => (await import('./SecurityDialog')).SecurityDialog, LateNothing);

/** Asks the site, where a phone may have been bound since this login. */
async function hasPhoneOnSite(): Promise<boolean> {
  const { accountInspectService } = await import('./accountInspectService');
  const asked = useAuthState.getState().currentUser;
  const answer = await accountInspectService.selfOverview();
  const phone = answer.success && answer.data.self?.phone;
  const user = useAuthState.getState().currentUser;
  // Somebody else may have logged in since.
  if (!phone || !user || user.apiId !== asked?.apiId) return false;
  userService.updateUser({ ...user, phone });
  useAuthState.getState().setCurrentUser({ ...user, phone });
  return true;
}

function InsistOnPhone() {
  const { data: hasPhone, loading } = useLoader(hasPhoneOnSite);
  return (
    !loading &&
    !hasPhone && (
      <Suspense>
        <SecurityDialog open />
      </Suspense>
    )
  );
}

const WhenRequired = () => useSiteStatus().phone_binding_required === true && <InsistOnPhone />;

/** Asks a user without a phone number for one, where the site insists on it. */
export function PhoneBindingGate() {
  const user = useAuthState(state => state.currentUser);
  return user && !user.phone && <WhenRequired key={user.apiId} />;
}
