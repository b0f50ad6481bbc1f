import { ledgerPctBp } from '@/canvas/model/originality/ledger';
import type { OriginalityLedger } from '@/canvas/model/originality/records';
import { isRecord } from '@/common/isRecord';
import { isText } from '@/common/texts';
import type { ProjectCut, ProjectListEntry } from '@/storage/projects/records';
import { mendNodes } from '../open/mendNodes';
import type { StudioProject } from '../records';

/** To be raised with whatever a studio of before would leave out of a project, and then save it without. */
export const bodyVersion = '2.0';

/** A newer studio has written it: it can be shown, and would lose what only that one knows by being saved here. */
export const isNewerBody = ({ version }: Partial<Pick<StudioProject, 'version'>>): boolean =>
  Number.parseFloat(String(version)) > Number(bodyVersion);

const isProjectCut = (value: unknown): value is ProjectCut =>
  isRecord(value) &&
  [value.hash, value.document].every(isText) &&
  isRecord(value.media) &&
  Object.values(value.media).every(isText);

/** Each entry counts by itself: one that says nothing must not keep the project from opening. */
function readLedger(stored: OriginalityLedger | undefined): OriginalityLedger | undefined {
  if (!isRecord(stored?.entries)) return undefined;
  const entries = Object.entries(stored.entries);
  const usable = entries.filter(([, entry]) => isRecord(entry));
  return usable.length === entries.length ? stored : { ...stored, entries: Object.fromEntries(usable) };
}

/**
 * Reads a stored project, which may be old, foreign or damaged. Null when it has no canvas: to open that would end
 * in an empty project over what is left of the real one.
 */
export function readStoredBody(value: unknown): StudioProject | null {
  if (!isRecord(value) || !Array.isArray(value.nodes)) return null;
  const { originality, cut, savedBy, ...rest } = value as unknown as StudioProject;
  const ledger = readLedger(originality);
  const connections = Array.isArray(value.connections) ? value.connections : [];
  return {
    ...rest,
    projectName: typeof value.projectName === 'string' ? value.projectName : '',
    ...(isRecord(savedBy) && Object.values(savedBy).every(Number.isFinite) && { savedBy }),
    ...(ledger && { originality: ledger }),
    ...((isProjectCut(cut) || isNewerBody(rest)) && { cut }),
    nodes: value.nodes.filter(isRecord) as unknown as StudioProject['nodes'],
    connections: connections.filter(isRecord) as unknown as StudioProject['connections'],
  };
}

export interface ForeignProject extends StudioProject {
  /** The file was damaged, and this is what could be read of it. */
  isMended: boolean;
}

/** Reads a project that came in a file, to be one of this device. */
export function readForeignBody(value: unknown): ForeignProject | null {
  const body = readStoredBody(value);
  if (body && isNewerBody(body)) throw new Error('项目由较新版本的 Tavrel 保存，请先更新 Tavrel');
  const nodes = body && mendNodes(body.nodes);
  // The file's history of saves is that of another project.
  return body && nodes && { ...body, savedBy: {}, nodes, isMended: nodes !== body.nodes };
}

/** A project's list entry as its body tells it; nothing for what is no project. */
export function listEntryOf(projectId: string, value: unknown): ProjectListEntry | undefined {
  const body = readStoredBody(value);
  if (!body) return undefined;
  const { nodes, projectName, timestamp, originality } = body;
  const originalityPctBp = ledgerPctBp(originality);
  return {
    id: projectId,
    name: projectName || `项目 ${projectId}`,
    lastModified: Number.isFinite(timestamp) ? timestamp : 0,
    nodeCount: nodes.length,
    systemId: originality?.systemId ?? '',
    ...(originalityPctBp !== undefined && { originalityPctBp }),
  };
}
