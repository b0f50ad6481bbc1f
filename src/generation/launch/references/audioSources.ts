import { getNodeMedia, getNodeMediaKind } from '@/canvas/model/nodeMedia';
import type { AudioSourceFields, ContentNode, NodeMode } from '@/canvas/model/records';
import { isVoiceCloneModel } from '@/models/speech/gatewaySpeech';
import { isSeedAudioModel } from '@/models/speech/seedAudio';

export interface AudioSources {
  audioNodes: ContentNode[];
  imageNodes: ContentNode[];
}

interface AudioRun {
  mode: NodeMode;
  modelId: string;
  sunoMode?: string;
}

export const isSunoContinue = ({ modelId, sunoMode }: Omit<AudioRun, 'mode'>) =>
  modelId === 'suno_music' && sunoMode === 'continue';

/** The sources that a speech or music model listens to or looks at. */
export function selectAudioModeSources(sources: readonly ContentNode[], run: AudioRun): AudioSources {
  const ofKind = (kind: string) =>
    run.mode === 'AUDIO' ? sources.filter(({ data }) => getNodeMediaKind(data) === kind) : [];
  const audioNodes = ofKind('audio');
  if (isSeedAudioModel(run.modelId)) return { audioNodes, imageNodes: ofKind('image') };
  if (isVoiceCloneModel(run.modelId)) return { audioNodes: audioNodes.slice(0, 1), imageNodes: [] };
  const songs = isSunoContinue(run) ? audioNodes.filter(({ data }) => data.audioTrackId) : [];
  return { audioNodes: songs.slice(0, 1), imageNodes: [] };
}

export function audioSourceFields({ audioNodes, imageNodes }: AudioSources): AudioSourceFields {
  return {
    audioSourceNodeIds: audioNodes.map(({ id }) => id),
    audioSourceUrls: audioNodes.flatMap(({ data }) => data.audio || []),
    audioSourceTrackIds: audioNodes.flatMap(({ data }) => data.audioTrackId || []),
    imageSourceNodeIds: imageNodes.map(({ id }) => id),
    imageSourceUrls: imageNodes.flatMap(({ data }) => getNodeMedia(data).image ?? []),
  };
}
