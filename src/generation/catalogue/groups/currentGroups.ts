import { configReader } from '@/platform/features/currentConfigs';
import { applyModelGroupsPatch, isBuiltInGroupId, type PatchedGroups } from './applyPatch';
import type { ShownGroup } from './builtInGroups';
import { parseModelGroupsPatch } from './parsePatch';

/** A model's place in the pickers. */
export interface ModelGroupRef {
  groupId: string;
  label: string;
  description?: string;
  modelDescription?: string;
  groupRank: number;
  versionRank: number;
}

function indexGroups(groups: readonly ShownGroup[]): ReadonlyMap<string, ModelGroupRef> {
  return new Map(
    groups.flatMap(({ id: groupId, name: label, description, versions }, groupRank) =>
      versions.map(({ id, description: modelDescription }, versionRank) => [
        id,
        { groupId, label, description, modelDescription, groupRank, versionRank },
      ]),
    ),
  );
}

const patched = configReader('model.groups', patch => {
  const applied = applyModelGroupsPatch(parseModelGroupsPatch(patch, isBuiltInGroupId));
  return { ...applied, index: indexGroups(applied.groups) };
});

/** The groups as the back end has arranged them: the same record until it delivers another patch. */
export const getPatchedGroups = (): PatchedGroups => patched();

export const getPatchHiddenModelIds = () => patched().hiddenModelIds;

export const buildModelGroupIndex = () => patched().index;
