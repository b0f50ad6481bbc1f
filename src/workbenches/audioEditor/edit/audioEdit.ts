import { create } from 'zustand';
import { deselectNode } from '@/canvas/model/commands/selectNodes';
import { openDocument } from '@/canvas/model/openDocument';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import type { SoundNews } from '@/canvas/nodes/registry/records';
import { closeNodeTool, nodeToolOn, nodeToolStore, openNodeTool } from '@/canvas/nodes/tools/nodeTool';
import type { TimeRange } from '@/common/bridge/mediaOpsApi';
import { together } from '@/common/together';
import { onWindowEvent } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';
import { editAudio } from '../../mediaTasks/tasks/start';
import { type AudioEditMode, fitWindow, initialWindow, setEdge, validateAudioEdit } from './rules';

interface AudioEdit {
  nodeId: string;
  /** The node's sound when the edit was opened. */
  audioUrl: string;
  mode: AudioEditMode;
  /** The selected piece, when trimming. */
  selection: TimeRange | null;
  speed: number;
  /** Whether the edit has selected the node, which is then deselected at the end. */
  hasSelectedNode: boolean;
}

/** The open edit of a sound. It lasts as long as its node tool is open. */
export const useAudioEdit = create<{ edit: AudioEdit | null }>(() => ({ edit: null }));

/** The length and waveform of the canvas' sounds, reported by their players, by node. */
const useSounds = create<Record<string, SoundNews>>(() => ({}));

export const useSoundDuration = (nodeId: string): number =>
  useSounds(sounds => sounds[nodeId]?.duration ?? 0);

const durationOf = (nodeId: string) => useSounds.getState()[nodeId]?.duration ?? 0;

const patchEdit = (patch: Partial<AudioEdit>) =>
  useAudioEdit.setState(({ edit }) => ({ edit: edit && { ...edit, ...patch } }));

export const setSelection = (selection: TimeRange) => patchEdit({ selection });
export const setSpeed = (speed: number) => patchEdit({ speed });

/** Moves an edge of the window to the place where the sound is playing. */
export function setEdgeAtPlayhead(edge: 'start' | 'end'): void {
  const { edit } = useAudioEdit.getState();
  const { time = 0, duration = 0 } = (edit && useSounds.getState()[edit.nodeId]) ?? {};
  if (edit?.selection && duration > 0) setSelection(setEdge(edit.selection, edge, time, duration));
}

/** Whether the sound's length can't be read, which cutting needs. The waveform isn't required. */
const isUnreadable = (nodeId: string) =>
  useSounds.getState()[nodeId]?.status === 'error' && durationOf(nodeId) === 0;

const tellUnreadable = () => toast.error('音频加载失败，无法截取');

function open({ nodeId, audioUrl, tab: mode }: { nodeId: string; audioUrl: string; tab: AudioEditMode }) {
  if (!nodeId || !audioUrl || !openDocument.node(nodeId) || isCanvasReadonly()) return;
  if (mode === 'trim' && isUnreadable(nodeId)) return tellUnreadable();
  const wasOpen = nodeToolOn(nodeId, 'audioEdit') && useAudioEdit.getState().edit;
  const hasSelectedNode = wasOpen ? wasOpen.hasSelectedNode : !openDocument.selectedNodeIds.includes(nodeId);
  openNodeTool({ nodeId, kind: 'audioEdit', subject: mode });
  const selection = mode === 'trim' ? initialWindow(durationOf(nodeId)) : null;
  useAudioEdit.setState({ edit: { nodeId, audioUrl, mode, selection, speed: 1, hasSelectedNode } });
}

/** Takes a report from the player of a sound. */
export function reportSound(nodeId: string, news: SoundNews): void {
  useSounds.setState(sounds => ({ [nodeId]: { ...sounds[nodeId], ...news } }));
  const { edit } = useAudioEdit.getState();
  if (edit?.nodeId !== nodeId || edit.mode !== 'trim') return;
  const duration = durationOf(nodeId);
  if (isUnreadable(nodeId)) {
    tellUnreadable();
    closeNodeTool();
  } else if (edit.selection && duration > 0) setSelection(fitWindow(edit.selection, duration));
}

/** Orders the edit. Its results are new nodes. */
export function submitAudioEdit(): void {
  const { edit } = useAudioEdit.getState();
  if (!edit) return;
  const { nodeId, audioUrl, mode, selection, speed } = edit;
  const duration = durationOf(nodeId);
  if (validateAudioEdit({ ...edit, duration }).refusal) return;
  const segments = mode === 'speed' ? [{ start: 0, end: duration }] : selection ? [selection] : [];
  const tempo = mode === 'speed' ? speed : 1;
  if (editAudio({ nodeId, audioUrl, mode, segments, tempo })) closeNodeTool();
}

/** Ends the edit when its tool is closed, in whatever way. */
function endWithTool() {
  const { edit } = useAudioEdit.getState();
  if (!edit || nodeToolOn(edit.nodeId, 'audioEdit')) return;
  useAudioEdit.setState({ edit: null });
  const { nodeId, hasSelectedNode } = edit;
  // If another tool was opened, the node stays selected for that.
  const isLetGo = hasSelectedNode && !nodeToolStore.getState().tool;
  if (isLetGo && openDocument.selectedNodeIds.includes(nodeId)) deselectNode(nodeId);
}

function endWithSound() {
  const { edit } = useAudioEdit.getState();
  const data = edit && openDocument.node(edit.nodeId)?.data;
  if (!edit || data?.audio === edit.audioUrl) return;
  // The sound's link has been replaced by its file.
  if (typeof data?.audio === 'string' && data.sourceUrl === edit.audioUrl)
    patchEdit({ audioUrl: data.audio });
  else closeNodeTool();
}

/** Starts the sound editor on the canvas. Answers how to stop. */
export function startAudioEditing(): () => void {
  return together(
    onWindowEvent('audio-editor-open', open),
    nodeToolStore.subscribe(endWithTool),
    openDocument.subscribe('nodes', endWithSound),
  );
}
