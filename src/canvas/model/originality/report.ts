/*
 * Turns the open project's ledger into a report and sends it once five seconds have passed without
 * a new request. The identity of the project is noted when a report is scheduled, while its
 * figures are read when the timer fires. If the two no longer belong together, nothing is sent.
 */
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { callAdminApi } from '@/platform/adminApi';
import { readAccountId, readIdentitySource } from '@/platform/identity';
import type { ProjectListEntry } from '@/storage/projects/records';
import type { DocumentStore } from '../documentStore';
import { countLiveEntries, type LedgerRow, summarizeOriginalityLedger } from './ledger';

export type OpenProject = Pick<ProjectListEntry, 'id' | 'name' | 'systemId' | 'lastModified'>;

/** A project's originality as the account site gets it. */
export interface OriginalityReport {
  systemId: string;
  name: string;
  createdAt: number;
  /** The figures include what the project held before it had a ledger. */
  backfilled: boolean;
  /**
   * Counts ledger entries, not nodes: copies that share a key are one, and local edits are left
   * out.
   */
  liveNodeCount: number;
  counts: LedgerRow[];
  api_id?: number;
  created_by_api_id?: number;
}

export interface OriginalityReporterOptions {
  document: Pick<DocumentStore, 'nodes' | 'originality'>;
  currentProject: () => OpenProject | null;
  send?: (report: OriginalityReport) => Promise<unknown>;
}

const reportDelay = 5000;

const log = createLog('canvas');

/** The account's number at the gateway, when somebody is logged in. */
export function currentApiId(): number | undefined {
  // A missing id becomes 0 or NaN here, and both end as undefined.
  const id = Number(readAccountId());
  return Number.isInteger(id) && id > 0 ? id : undefined;
}

async function sendToAccountSite(report: OriginalityReport): Promise<void> {
  const identitySource = readIdentitySource();
  if (identitySource) await callAdminApi('POST', '/api/projects/originality', report, identitySource);
}

/** Reports the open project's ledger when changes have ended, and never under another project's name. */
export function createOriginalityReporter(options: OriginalityReporterOptions) {
  const { document, currentProject, send = sendToAccountSite } = options;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function buildReport(expected: { systemId?: string; projectId?: string }): OriginalityReport | null {
    const project = currentProject();
    const ledger = document.originality;
    if (!project || !ledger) return null;
    // The system id decides when one was known. The project id is compared only without it, as a
    // ledger can't be matched then.
    const isOther = expected.systemId
      ? ledger.systemId !== expected.systemId
      : expected.projectId !== undefined && expected.projectId !== project.id;
    if (isOther) return null;
    const apiId = currentApiId();
    return {
      systemId: ledger.systemId,
      name: project.name,
      createdAt: project.lastModified,
      backfilled: ledger.backfilledAt !== undefined,
      liveNodeCount: countLiveEntries(document.nodes, ledger).liveCounted,
      counts: summarizeOriginalityLedger(ledger).rows,
      ...(apiId && { api_id: apiId }),
      ...(ledger.createdByApiId && { created_by_api_id: ledger.createdByApiId }),
    };
  }

  return {
    schedule(): void {
      clearTimeout(timer);
      const project = currentProject();
      // Must be read now, not in the timer: by then another project may be open, and the
      // comparison would always agree.
      const expected = {
        systemId: project?.systemId || document.originality?.systemId,
        projectId: project?.id,
      };
      timer = setTimeout(async () => {
        const report = buildReport(expected);
        try {
          if (report) await send(report);
        } catch (error) {
          // A failed report isn't repeated. Each report carries the full counts, so the next one
          // makes up for it.
          log.warn('[originality] 上报失败（已静默）:', errorMessage(error));
        }
      }, reportDelay);
    },
    // Stops a waiting report; one that is already being sent goes on.
    cancel: (): void => clearTimeout(timer),
  };
}
