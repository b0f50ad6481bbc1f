import { expandCapsules } from '@/canvas/model/mentions/capsules';
import { hasNodeContent } from '@/canvas/model/nodeContent';
import { withData, withoutUndefined } from '@/canvas/model/nodeData';
import { fieldsOf } from '@/canvas/model/nodeFields';
import { withoutRerun } from '@/canvas/model/previousResult';
import { type CanvasNode, type CanvasNodeData, isContent } from '@/canvas/model/records';
import { mapTexts } from '@/canvas/model/workbenchFields';
import { isRecord } from '@/common/isRecord';
import type { StudioProject } from '../records';
import { ownAddress } from './ownAddress';

/** Fields about a run, which only the studio that ran it may set. */
const ownFields: ReadonlySet<string> = new Set([
  ...fieldsOf('working', 'order', 'error'),
  ...['lastTaskId', 'task', 'voiceTasks', 'accountId', 'originDeviceId'],
  ...['kouboRunningStage', 'kouboRunningSince'],
]);

const unfinished: readonly unknown[] = ['running', 'generating', 'splitting', 'loading'];

/** A workbench's record: a step that was under way counts as failed, and waits for the user. */
function atRest(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(atRest);
  if (!isRecord(value)) return value;
  const fields = Object.entries(value).filter(([field]) => !ownFields.has(field));
  return Object.fromEntries(
    fields.map(([field, item]) => [
      field,
      /status$/i.test(field) && unfinished.includes(item) ? 'error' : atRest(item),
    ]),
  );
}

/** The node without its runs. One that has no result yet becomes what it was before the run, ready to be started. */
function withoutRuns(node: CanvasNode): CanvasNode {
  if (!isContent(node) || !node.data) return node;
  const { status, slotsPending } = node.data;
  const hasEnded = status !== 'loading' && status !== 'error' && !slotsPending;
  const before = hasEnded ? {} : withoutRerun(node.data);
  const data = atRest(withoutUndefined({ ...node.data, ...before })) as CanvasNodeData;
  if (hasEnded) return { ...node, data };
  const { status: _status, progress: _progress, ...recipe } = data;
  const rest = hasNodeContent({ ...data, status: 'error' }) ? { status: 'success' } : { configNode: true };
  return { ...node, data: { ...recipe, ...(!data.nodeKind && rest) } as CanvasNodeData };
}

/** A node as a file takes it to other people and devices. */
export const withoutTraces = (node: CanvasNode): CanvasNode =>
  withData(withoutRuns(node), { localFilePath: undefined, mediaMissing: undefined });

/** The works of the plaza whose authors get a share of what is made from a node, and where it was published. */
const claims = ['fromTemplate', 'templateId', 'templateAuthor', 'mktTemplateIds', 'mktSubmission'] as const;
const noClaims = Object.fromEntries(claims.map(field => [field, undefined]));

function adoptForeignNode(node: CanvasNode, own: (text: string, field: string) => string): CanvasNode {
  // In this order: a run that ends brings back what it was about to replace.
  const adopted = withData(withoutRuns(node), noClaims);
  return { ...adopted, data: mapTexts(adopted.data, own) } as CanvasNode;
}

/**
 * A project out of somebody else's file, with nothing that only this studio may say: of local files it names those alone
 * that lie in the storage root.
 */
export function adoptForeignProject(project: StudioProject, storageRoot: string): StudioProject {
  const own = (text: string, field: string) => expandCapsules(ownAddress(text, field, storageRoot));
  const nodes = project.nodes.map(node => adoptForeignNode(node, own));
  return { ...project, nodes, cut: mapTexts(project.cut, address => own(address, 'url')) };
}
