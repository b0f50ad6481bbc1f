import { type SyntheticEvent, useReducer } from 'react';
import { shownImageOf } from '@/canvas/model/nodeContent';
import { arrivingMedia } from '@/storage/media/arrivingMedia';
import { MediaSyncPlaceholder } from '@/storage/media/sync/MediaSyncPlaceholder';
import { localOnlyStateOf, mediaSyncStateOf } from '@/storage/media/sync/syncState';
import { AudioPlayer } from '../players/AudioPlayer';
import { VideoPlayer } from '../players/VideoPlayer';
import { waveformLevelsFor } from '../players/waveBars';
import { useNodeRegistry } from '../registry/nodeRegistry';
import { PluggedPart } from '../registry/PluggedPart';
import type { NodeView } from '../registry/records';
import { useNodeTool } from '../tools/nodeTool';
import { isGridOpen, missingMediaLabel, shouldShowMissingPlaceholder } from './bodyRules';
import { LodAudioPreview } from './LodAudioPreview';
import { LoadingFace } from './loading/LoadingFace';
import { lookForFile } from './media/lookForFile';
import type { NodeMediaState } from './media/useResolvedMedia';
import { MultiImageGrid } from './pictures/MultiImageGrid';
import { NodeImageViewer } from './pictures/NodeImageViewer';
import { BrokenImage, LodMediaPoster, MissingMediaPlaceholder, NoImage } from './placeholders';

export type MediaLoadHandler = (event: SyntheticEvent<HTMLImageElement | HTMLVideoElement>) => void;

export interface MediaBodyProps {
  node: NodeView;
  media: NodeMediaState;
  /** The node takes its shape from the medium. */
  handleMediaLoad: MediaLoadHandler;
}

/** The medium of a node, or why it can't be shown. */
export function NodeMediaContent(props: MediaBodyProps) {
  const { node, media, handleMediaLoad } = props;
  const { data } = node;
  if (data.status === 'loading') return <LoadingFace node={node} />;
  if (isGridOpen(data) && !data.foldStack) {
    return <MultiImageGrid key={media.mediaEpoch} node={node} onLoad={handleMediaLoad} />;
  }

  const source = media.resolvedVideo ?? media.resolvedImage ?? media.resolvedAudio;
  const syncState = mediaSyncStateOf(source) ?? localOnlyStateOf(source);
  if (syncState) return <MediaSyncPlaceholder state={syncState} />;
  if (shouldShowMissingPlaceholder(data, media)) {
    const lookAgain = () => lookForFile(node.id).then(media.reload);
    return <MissingMediaPlaceholder label={missingMediaLabel(data)} onLookAgain={lookAgain} />;
  }
  if (media.resolvedVideo) return <Film key={media.mediaEpoch} {...props} src={media.resolvedVideo} />;
  if (media.resolvedAudio) return <Sound key={media.mediaEpoch} node={node} src={media.resolvedAudio} />;
  if (media.isBroken) return <BrokenImage onReload={media.reload} isUnstored={data.mediaUnstored} />;
  const isArriving = media.isResolving && arrivingMedia.has(shownImageOf(data) ?? '');
  if (!source && isArriving) return <LoadingFace node={node} step="正在保存" />;
  const hasSource = data.image || data.video || data.audio || data.images?.some(Boolean);
  if (!source && !(hasSource && media.isResolving)) return <NoImage />;
  return (
    <NodeImageViewer
      key={media.mediaEpoch}
      node={node}
      src={media.resolvedImage}
      onLoad={handleMediaLoad}
      onError={media.handleImageError}
    />
  );
}

/** At low detail a player exists only under the pointer. */
const isLive = ({ lodActive, isHovered, isDragging }: NodeView) => !lodActive || (isHovered && !isDragging);

function Film({ node, media, handleMediaLoad, src }: MediaBodyProps & { src: string }) {
  const [attempt, reload] = useReducer((count: number) => count + 1, 0);
  const poster = media.isBroken ? undefined : media.resolvedVideoPoster;
  if (node.data.mediaMissing || !isLive(node)) {
    return (
      <LodMediaPoster kind="video" src={poster} onLoad={handleMediaLoad} onError={media.handleImageError} />
    );
  }
  return (
    <VideoPlayer
      key={`${attempt} ${node.data.video}`}
      node={node}
      src={src}
      poster={poster}
      onLoad={handleMediaLoad}
      onPosterError={media.handleImageError}
      onReload={reload}
    />
  );
}

function Sound({ node, src }: { node: NodeView; src: string }) {
  const { audioTitle, audioDuration, name, fileName } = node.data;
  const title = (typeof audioTitle === 'string' && audioTitle) || name || fileName;
  const duration = typeof audioDuration === 'number' ? audioDuration : undefined;
  const editor = useNodeRegistry(registry => registry.waveforms.audioEdit);
  const tool = useNodeTool(node.id, 'audioEdit');
  // While a sound is edited, its player and waveform show, however small the node is.
  if (!tool && !isLive(node))
    return <LodAudioPreview title={title} duration={duration} levels={waveformLevelsFor(src)} />;
  const Overlay = tool && editor?.overlaySubjects.includes(tool.subject ?? '') ? editor.Overlay : undefined;
  return (
    <AudioPlayer
      src={src}
      title={title}
      duration={duration}
      showControls={!node.isDragging}
      staticWaveform={Overlay !== undefined}
      trimOverlay={<PluggedPart>{Overlay && <Overlay node={node} />}</PluggedPart>}
      onDurationChange={seconds => editor?.report(node.id, { duration: seconds })}
      onTimeChange={time => editor?.report(node.id, { time })}
      onWaveformStatusChange={status => editor?.report(node.id, { status })}
    />
  );
}
