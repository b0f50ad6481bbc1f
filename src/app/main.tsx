/*
 * Boots the page in a fixed order: the settings come back first, the studio is started next, and
 * the React tree is rendered last, into the element with the id root. Errors that a boundary
 * inside the tree catches go to the console and to the incident reports.
 */
import { StrictMode } from 'react';
import { createRoot, type RootOptions } from 'react-dom/client';
import { withTimeout } from '@/common/async';
import { restoreSettings } from '@/common/settings';
import { GlobalConfirmHost } from '@/kit/dialogs/GlobalConfirmHost';
import { GlobalToastHost } from '@/kit/dialogs/GlobalToastHost';
import { markBootPhase } from '@/platform/bootTiming';
import { reportIncident } from '@/platform/telemetry/incidents';
import { Root } from './Root';
import { RootErrorBoundary } from './rootErrorBoundary/RootErrorBoundary';
import { startStudio } from './start';

/** Reports the failures of parts that show them in their own place. */
const reportCaught: RootOptions['onCaughtError'] = (error, { componentStack, errorBoundary }) => {
  // This boundary is handed reportIncident itself.
  if (errorBoundary instanceof RootErrorBoundary) return;
  console.error(error, componentStack);
  reportIncident('part-boundary', error);
};

async function start(): Promise<void> {
  markBootPhase('script');
  // A restore that fails or takes longer than three seconds counts as nothing lost, so a stuck one
  // can't keep the studio from opening.
  const hasLostSettings = await withTimeout(restoreSettings(), 3000, 'settings').catch(() => false);
  // Modules may have read the old ones.
  if (hasLostSettings) return location.reload();
  await startStudio();
  const root = document.getElementById('root');
  if (!root) return;
  createRoot(root, { onCaughtError: reportCaught }).render(
    <StrictMode>
      <RootErrorBoundary reportIncident={reportIncident}>
        <Root />
        <GlobalToastHost />
        <GlobalConfirmHost />
      </RootErrorBoundary>
    </StrictMode>,
  );
}

void start();
