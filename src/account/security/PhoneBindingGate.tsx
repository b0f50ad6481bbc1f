import { Suspense } from 'react';
import { LateNothing } from '@/kit/late/LateFailure';
import { latePart } from '@/kit/late/latePart';
import { useAuthState } from '../authState';
import { useSiteStatus } from '../useSiteStatus';

const SecurityDialog = latePart(async () => (await import('./SecurityDialog')).SecurityDialog, LateNothing);

function WhenRequired() {
  return (
    useSiteStatus().phone_binding_required === true && (
      <Suspense>
        <SecurityDialog open />
      </Suspense>
    )
  );
}

/** Asks a user without a phone number for one, where the site insists on it. */
export function PhoneBindingGate() {
  const user = useAuthState(state => state.currentUser);
  return user && !user.phone && <WhenRequired key={user.apiId} />;
}
