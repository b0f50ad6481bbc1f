/*
 * Reconciles the ledger when tracking starts and when nodes change, with bursts thinned out by the
 * scheduler. Only a changed ledger is stored and reported, so passes without news cause no writes.
 */
import type { DocumentStore } from '../documentStore';
import { peekCanvasReadonly } from '../readonlyState';
import { reconcileOriginalityLedger } from './ledger';
import { createReconcileScheduler } from './reconcileScheduler';
import { createOriginalityReporter, currentApiId, type OriginalityReporterOptions } from './report';

interface TrackingOptions extends OriginalityReporterOptions {
  document: Pick<DocumentStore, 'nodes' | 'originality' | 'setOriginality' | 'subscribe'>;
}

/** Keeps the open project's ledger up to date with its canvas and reports it. Answers how to stop. */
export function startOriginalityTracking(options: TrackingOptions): () => void {
  const { document, currentProject } = options;
  const scheduler = createReconcileScheduler();
  const reporter = createOriginalityReporter(options);

  function reconcile() {
    const project = currentProject();
    if (!project || peekCanvasReadonly()) return;
    const { ledger, changed } = reconcileOriginalityLedger({
      systemId: project.systemId,
      ledger: document.originality,
      nodes: document.nodes,
      // Needed only when neither the ledger nor the project has a system id.
      makeId: () => crypto.randomUUID(),
      now: Date.now(),
      currentUserApiId: currentApiId(),
    });
    if (!changed) return;
    // Stored before scheduling, because the reporter may take the expected system id from the
    // document's ledger.
    document.setOriginality(ledger);
    reporter.schedule();
  }

  const stopListening = document.subscribe('nodes', () => scheduler.request(reconcile));
  scheduler.request(reconcile);
  return () => {
    stopListening();
    scheduler.cancel();
    reporter.cancel();
  };
}
