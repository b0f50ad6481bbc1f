import { createLog } from '@/common/log';
import { supportedParloModelIds } from '@/models/definitions/makerChannel';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import { hiddenByDefaultModelIds } from '@/models/definitions/modelLists';
import { modeStyles } from '../choices';
import { type GroupMember, type GroupMode, listBuiltInGroups, type ShownGroup } from './builtInGroups';
import type { ModelGroupsPatch, PatchModel } from './parsePatch';

const log = createLog('model-groups');

/** Newer than patches that list their group's members: they stay unless the patch names them. */
const pinnedGroupMemberIds = ['parlo-seedance-2-5-ht', 'parlo-banana-2-1-sp', 'parlo-wan-lipsync'];

const builtInGroups = new Map(listBuiltInGroups().map(group => [group.id, group]));
const builtInVersions = new Map(
  listBuiltInGroups().flatMap(({ versions }) => versions.map(version => [version.id, version] as const)),
);

export const isBuiltInGroupId = (id: string) => builtInGroups.has(id);

/** The member that an entry names, or why the group can't have it. */
function resolveGroupMember(entry: PatchModel, groupId: string, mode: GroupMode): GroupMember | string {
  const { id, name, description } = entry;
  const config = getModelConfig(id);
  if (!config) return `未知模型 id "${id}"（分组 "${groupId}"），已忽略`;
  if (!supportedParloModelIds.has(id)) return `模型 "${id}" 不在官方渠道白名单内，已忽略`;
  if (config.mode !== mode) {
    return `模型 "${id}"（${config.mode}）与分组 "${groupId}"（${mode}）模式不符，已忽略`;
  }
  const version = builtInVersions.get(id) ?? { id, version: '', name: config.name, config };
  return { ...version, ...(name && { name }), ...(description && { description }) };
}

/** A hidden group or entry claims its model too, which takes it away from every other group. */
function collectGroupClaims({ groups = [] }: ModelGroupsPatch) {
  const claimedBy = new Map<string, string>();
  const membersOf = new Map<string, GroupMember[]>();
  for (const { id: groupId, models, mode: ownMode } of groups) {
    const mode = builtInGroups.get(groupId)?.mode ?? ownMode;
    if (!models || !mode) continue;
    const members: GroupMember[] = [];
    membersOf.set(groupId, members);
    for (const entry of models) {
      const owner = claimedBy.get(entry.id);
      const member = owner
        ? `模型 "${entry.id}" 同时被 "${owner}" 与 "${groupId}" 认领，后者忽略`
        : resolveGroupMember(entry, groupId, mode);
      if (typeof member === 'string') {
        log.warn(member);
        continue;
      }
      claimedBy.set(entry.id, groupId);
      if (!entry.hidden) members.push(member);
    }
  }
  return { claimedBy, membersOf };
}

function keepPinnedGroupMembers(
  members: readonly GroupMember[],
  builtIn: readonly GroupMember[],
  { groups = [], models = [] }: ModelGroupsPatch,
): GroupMember[] {
  const named = [...groups.flatMap(group => group.models ?? []), ...models.filter(({ hidden }) => hidden)];
  const kept = [...members];
  builtIn.forEach((version, index) => {
    if (!pinnedGroupMemberIds.includes(version.id) || named.some(({ id }) => id === version.id)) return;
    const placesBefore = builtIn.slice(0, index).map(({ id }) => kept.findIndex(member => member.id === id));
    const after = placesBefore.findLast(place => place >= 0);
    kept.splice(after === undefined ? kept.length : after + 1, 0, version);
  });
  return kept;
}

function showGroups(
  patch: ModelGroupsPatch,
  { claimedBy, membersOf }: ReturnType<typeof collectGroupClaims>,
) {
  const changes = new Map(patch.groups?.map(group => [group.id, group]));
  const order = new Set([...(patch.groupOrder ?? []), ...builtInGroups.keys(), ...changes.keys()]);
  return [...order].flatMap((id): ShownGroup[] => {
    const builtIn = builtInGroups.get(id);
    const change = changes.get(id);
    const mode = builtIn?.mode ?? change?.mode;
    const name = change?.name ?? builtIn?.name;
    if (change?.hidden || !mode || !name) return [];
    const [members, own = []] = [membersOf.get(id), builtIn?.versions];
    const versions = members
      ? keepPinnedGroupMembers(members, own, patch)
      : own.filter(version => !claimedBy.has(version.id));
    if (versions.length === 0) return [];
    const description = change?.description === undefined ? {} : { description: change.description };
    return [
      { ...modeStyles[mode], providers: { parlo: {} }, ...builtIn, id, mode, name, versions, ...description },
    ];
  });
}

/** Names and descriptions for the models that stand in no group. */
function collectTopLevelModelOverrides(
  { models = [] }: ModelGroupsPatch,
  claimedBy: ReadonlyMap<string, string>,
) {
  const overrides = new Map<string, PatchModel>();
  for (const entry of models) {
    const isGrouped = claimedBy.has(entry.id) || builtInVersions.has(entry.id);
    if (!isGrouped) overrides.set(entry.id, entry);
    // Hiding and showing do hold for grouped models.
    else if (entry.name || entry.description)
      log.warn(`模型 "${entry.id}" 已归属某个分组，顶层 models 覆盖被忽略`);
  }
  return overrides;
}

function computePatchHiddenModelIds({ models = [] }: ModelGroupsPatch, groups: readonly ShownGroup[]) {
  const shown = new Set(groups.flatMap(({ versions }) => versions.map(({ id }) => id)));
  const marked = (hidden: boolean) => models.filter(entry => entry.hidden === hidden).map(({ id }) => id);
  const ids = [
    ...[...builtInVersions.keys()].filter(id => !shown.has(id)),
    ...hiddenByDefaultModelIds.filter(id => !marked(false).includes(id)),
    ...marked(true),
  ];
  return new Set(ids.filter(id => getModelConfig(id)?.providers?.parlo));
}

/** The groups and models that pickers show under one patch. */
export interface PatchedGroups {
  groups: readonly ShownGroup[];
  topLevelOverrides: ReadonlyMap<string, PatchModel>;
  hiddenModelIds: ReadonlySet<string>;
}

export function applyModelGroupsPatch(patch: ModelGroupsPatch): PatchedGroups {
  const claims = collectGroupClaims(patch);
  const groups = showGroups(patch, claims);
  return {
    groups,
    topLevelOverrides: collectTopLevelModelOverrides(patch, claims.claimedBy),
    hiddenModelIds: computePatchHiddenModelIds(patch, groups),
  };
}
