import { withoutUndefined } from '@/canvas/model/nodeData';
import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import { canonicalModelId } from '@/models/definitions/modelFamilies';
import { pickText, pickTexts } from '../settings/valuePickers';
import { type GroupMode, groupModes } from './builtInGroups';

const log = createLog('model-groups');

export interface PatchModel {
  id: string;
  name?: string;
  description?: string;
  hidden?: boolean;
}

export interface PatchGroup {
  id: string;
  mode?: GroupMode;
  name?: string;
  description?: string;
  hidden?: true;
  /** Replaces the built-in members, also when it is empty. */
  models?: PatchModel[];
}

/** How the back end rearranges the pickers without a new release. */
export interface ModelGroupsPatch {
  version: 1;
  groupOrder?: string[];
  groups?: PatchGroup[];
  models?: PatchModel[];
}

/** Groups that the back end makes up begin so; any other unknown id is a slip of the pen. */
const customGroupIdPrefix = 'custom-';

const builtInGroupsPatch: ModelGroupsPatch = { version: 1 };

const optionalText = (value: unknown) => pickText(value, '') || undefined;
const unlessEmpty = <Entry>(list: Entry[]) => (list.length > 0 ? list : undefined);

/** The usable entries of a list; of those with one id the first. */
function parseList<Entry extends { id: string }>(
  value: unknown,
  parse: (entry: unknown) => Entry | undefined,
) {
  const entries = new Map<string, Entry>();
  for (const entry of Array.isArray(value) ? value.map(parse) : []) {
    if (entry && !entries.has(entry.id)) entries.set(entry.id, entry);
  }
  return [...entries.values()];
}

function parseModelEntry(value: unknown): PatchModel | undefined {
  if (!isRecord(value)) return undefined;
  const id = optionalText(value.id);
  if (!id) return undefined;
  return withoutUndefined({
    id: canonicalModelId(id),
    name: optionalText(value.name),
    description: optionalText(value.description),
    hidden: typeof value.hidden === 'boolean' ? value.hidden : undefined,
  });
}

function parseModelGroupEntry(value: unknown, isBuiltIn: (id: string) => boolean): PatchGroup | undefined {
  if (!isRecord(value)) return undefined;
  const id = optionalText(value.id);
  if (!id) return undefined;
  const mode = groupModes.find(known => known === value.mode);
  const name = optionalText(value.name);
  if (!isBuiltIn(id) && !id.startsWith(customGroupIdPrefix)) {
    log.warn(`未知分组 id "${id}"（非内置且无 ${customGroupIdPrefix} 前缀），已忽略`);
    return undefined;
  }
  if (!isBuiltIn(id) && !(name && mode)) {
    log.warn(`自建分组 "${id}" 缺 name 或 mode，已忽略`);
    return undefined;
  }
  return withoutUndefined({
    id,
    mode,
    name,
    description: typeof value.description === 'string' ? value.description.trim() : undefined,
    hidden: value.hidden === true || undefined,
    models: Array.isArray(value.models) ? parseList(value.models, parseModelEntry) : undefined,
  });
}

/** Reads a delivered patch. No fault in it is fatal: entries that can't be used are left out. */
export function parseModelGroupsPatch(value: unknown, isBuiltIn: (id: string) => boolean): ModelGroupsPatch {
  if (!isRecord(value) || !Number.isFinite(value.version)) return builtInGroupsPatch;
  if (value.version !== 1) {
    log.warn(`补丁版本 ${value.version} 不受支持（本客户端只认 v1），已整包回落到内置目录`);
    return builtInGroupsPatch;
  }
  return withoutUndefined({
    version: 1,
    groupOrder: unlessEmpty(pickTexts(value.groupOrder)),
    groups: unlessEmpty(parseList(value.groups, group => parseModelGroupEntry(group, isBuiltIn))),
    models: unlessEmpty(parseList(value.models, parseModelEntry)),
  });
}
