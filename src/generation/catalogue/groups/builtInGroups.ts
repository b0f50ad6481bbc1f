import {
  audioModelGroups,
  imageModelGroups,
  type ModelGroup,
  type ModelVersion,
  videoModelGroups,
} from '@/models/definitions/modelGroups';

export const groupModes = ['IMAGE', 'VIDEO', 'AUDIO'] as const;
export type GroupMode = (typeof groupModes)[number];

export interface GroupMember extends ModelVersion {
  description?: string;
}

/** A group as pickers show it. */
export interface ShownGroup extends Omit<ModelGroup, 'displayName'> {
  mode: GroupMode;
  description?: string;
  versions: readonly GroupMember[];
}

const shownAs = (mode: GroupMode, groups: readonly ModelGroup[]): ShownGroup[] =>
  groups.map(({ displayName, name, ...group }) => ({ ...group, mode, name: displayName || name }));

const builtInGroups: readonly ShownGroup[] = [
  ...shownAs('VIDEO', videoModelGroups),
  ...shownAs('IMAGE', imageModelGroups),
  ...shownAs('AUDIO', audioModelGroups),
];

/** The groups of the maker's gateway before the back end has had its say. */
export const listBuiltInGroups = () => builtInGroups;
