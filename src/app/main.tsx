import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { GlobalConfirmHost } from '@/kit/dialogs/GlobalConfirmHost';
import { GlobalToastHost } from '@/kit/dialogs/GlobalToastHost';
import { markBootPhase } from '@/platform/bootTiming';
import { reportIncident } from '@/platform/telemetry/incidents';
import { Root } from './Root';
import { RootErrorBoundary } from './rootErrorBoundary/RootErrorBoundary';
import { startStudio } from './start';

markBootPhase('script');
await startStudio();
const root = document.getElementById('root');
if (root) {
  createRoot(root).render(
    <StrictMode>
      <RootErrorBoundary reportIncident={reportIncident}>
        <Root />
        <GlobalToastHost />
        <GlobalConfirmHost />
      </RootErrorBoundary>
    </StrictMode>,
  );
}
