import { agentEntry } from './agent/entry';
import { audioEditorEntry } from './audioEditor/entry';
import { avatarsEntry } from './avatars/entry';
import { collageEntry } from './collage/entry';
import { comicEntry } from './comic/entry';
import { cutEntry } from './cut/entry';
import { depthVideoEntry } from './depthVideo/entry';
import { directorDeskEntry } from './directorDesk/entry';
import { elementEditEntry } from './elementEdit/entry';
import { filmToolsEntry } from './filmTools/entry';
import type { WorkbenchEntry } from './frame/records';
import { imageEditorEntry } from './imageEditor/entry';
import { imageToolsEntry } from './imageTools/entry';
import { kouboEntry } from './koubo/entry';
import { layersEntry } from './layers/entry';
import { mediaTasksEntry } from './mediaTasks/entry';
import { musicEntry } from './music/entry';
import { nodeCardEntry } from './nodeCard/entry';
import { panoramaEntry } from './panorama/entry';
import { paramSettingsEntry } from './paramSettings/entry';
import { promptReverseEntry } from './promptReverse/entry';
import { retouchEntry } from './retouch/entry';
import { speechEntry } from './speech/entry';

/** Every workbench of the studio. Their overlays are mounted, and their nodes offered, in this order. */
export const workbenchEntries: readonly WorkbenchEntry[] = [
  cutEntry,
  imageToolsEntry,
  elementEditEntry,
  imageEditorEntry,
  retouchEntry,
  layersEntry,
  collageEntry,
  panoramaEntry,
  depthVideoEntry,
  mediaTasksEntry,
  filmToolsEntry,
  audioEditorEntry,
  directorDeskEntry,
  comicEntry,
  promptReverseEntry,
  paramSettingsEntry,
  avatarsEntry,
  speechEntry,
  kouboEntry,
  musicEntry,
  agentEntry,
  // Last, since its retry of a failed node applies only where no other workbench has one.
  nodeCardEntry,
];
