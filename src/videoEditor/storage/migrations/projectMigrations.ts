import { isRecord } from '@/common/isRecord';
import { MAIN_TRACK_NAME } from '../../model/defaults';
import { generateUUID } from '../../model/ids';
import { CURRENT_PROJECT_VERSION } from '../../model/project';
import { createTrack } from '../../model/tracks';
import {
  bindChannels,
  joinPositionChannels,
  keyChannelsByPath,
  splitPositionBinding,
} from './animationRewrites';
import {
  addStickerSize,
  addStrokeAlignment,
  convertVolumeToDecibels,
  copyFieldsIntoParams,
  moveMaskFieldsIntoParams,
  splitScale,
} from './elementRewrites';
import { addMainScene, gatherTimelines } from './firstLayouts';
import {
  asList,
  asRecord,
  type Plain,
  type ProjectMigration,
  readMigrationProjectId,
  recordsIn,
} from './records';
import { convertSecondsToTicks } from './timeRewrites';
import { inAnimations, inElements, inList, inMasks, type Rewrite } from './walk';

const normalizeTrack: Rewrite = ({ isMain: _isMain, ...track }) => ({
  ...track,
  elements: asList(track.elements),
});

const groupTracks: Rewrite = scene => {
  const { overlay, audio } = asRecord(scene.tracks);
  if (Array.isArray(overlay) && Array.isArray(audio)) return scene;
  const list = recordsIn(isRecord(scene.tracks) ? Object.values(scene.tracks) : scene.tracks);
  const main = list.find(track => track.type === 'video' && track.isMain === true);
  const others = list.filter(track => track !== main).map(normalizeTrack);
  const tracks = {
    main: main
      ? normalizeTrack(main)
      : createTrack({ id: generateUUID(), type: 'video', name: MAIN_TRACK_NAME }),
    overlay: others.filter(({ type }) => type !== 'audio'),
    audio: others.filter(({ type }) => type === 'audio'),
  };
  return { ...scene, tracks };
};

/** Migrations by the version that each writes. The versions between them changed nothing that is stored. */
const rewrites: Record<number, Rewrite> = {
  14: inElements(splitScale),
  15: inElements(joinPositionChannels),
  16: inMasks(moveMaskFieldsIntoParams),
  17: inElements(addStickerSize),
  18: inMasks(addStrokeAlignment),
  19: inElements(convertVolumeToDecibels),
  22: inAnimations(bindChannels),
  23: convertSecondsToTicks,
  25: inAnimations(splitPositionBinding),
  26: inList('scenes', groupTracks),
  29: inElements(copyFieldsIntoParams),
  30: inAnimations(keyChannelsByPath),
};

function reasonToSkip(project: Plain, from: number, to: number): string | undefined {
  if (!readMigrationProjectId(project)) return 'no project id';
  if (typeof project.version !== 'number') return 'invalid version';
  if (project.version >= to) return `already v${to}`;
  return project.version === from ? undefined : `not v${from}`;
}

function stepFrom(from: number): ProjectMigration {
  const to = from + 1;
  return {
    from,
    to,
    async run({ project }) {
      const reason = reasonToSkip(project, from, to);
      if (reason) return { project, skipped: true, reason };
      return { project: { ...(rewrites[to]?.(project) ?? project), version: to }, skipped: false };
    },
  };
}

export const projectMigrations: readonly ProjectMigration[] = [
  addMainScene(),
  gatherTimelines,
  ...Array.from({ length: CURRENT_PROJECT_VERSION - 2 }, (_, index) => stepFrom(index + 2)),
];
