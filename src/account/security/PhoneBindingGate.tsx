import { lazy, Suspense } from 'react';
import { useAuthState } from '../authState';
import { useSiteStatus } from '../useSiteStatus';

const SecurityDialog = lazy(async () => ({ default: (await import('./SecurityDialog')).SecurityDialog }));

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
