import { BatchCommand } from '../../core/commands/BatchCommand';
import type { EditorCore } from '../../core/EditorCore';
import { mediaTimeToSeconds } from '../../model/time';
import type { SceneTracks } from '../../model/tracks';
import { InsertElementCommand } from '../../timeline/edits/insertElement';
import { AddTrackCommand } from '../../timeline/edits/trackCommands';
import { followEdits } from '../../timeline/placement/magnet';
import { trackHasRoom } from '../../timeline/placement/room';
import { buildCaptionElement, buildCaptionElements } from './captionElements';
import type { Caption } from './records';

const captionTrack = { type: 'text', index: 0, name: '字幕' } as const;
const canvasSizeOf = (editor: EditorCore) => editor.project.getActive().settings.canvasSize;

/** All on a new track, in one step. Null when none is left. `heardIn` is the cut as it was when they were spoken. */
export function insertCaptions({
  editor,
  captions,
  heardIn,
}: {
  editor: EditorCore;
  captions: Caption[];
  heardIn?: SceneTracks;
}) {
  const built = buildCaptionElements({ captions, canvasSize: canvasSizeOf(editor) });
  const tracks = editor.timeline.getTracks();
  const elements =
    heardIn && tracks ? followEdits({ captions: built.elements, heardIn, tracks }) : built.elements;
  if (elements.length === 0) return null;
  editor.command.execute({ command: new AddTrackCommand({ ...captionTrack, elements }) });
  return built;
}

/** One caption at the playhead, for the user to type into. */
export function insertManualCaption({ editor }: { editor: EditorCore }): void {
  const startTime = mediaTimeToSeconds({ time: editor.playback.getCurrentTime() });
  const caption = { text: '请输入字幕', startTime, duration: 3 };
  const element = buildCaptionElement({ index: 0, caption, canvasSize: canvasSizeOf(editor) });
  const usable = (editor.timeline.getTracks()?.overlay ?? []).filter(
    track =>
      track.type === 'text' &&
      !track.locked &&
      !track.hidden &&
      trackHasRoom({ track, timeSpans: [element] }),
  );
  const free = usable.find(({ name }) => name === captionTrack.name) ?? usable[0];
  const addTrack = new AddTrackCommand(captionTrack);
  const insert = new InsertElementCommand({
    element,
    placement: { mode: 'explicit', trackId: free?.id ?? addTrack.getTrackId() },
  });
  editor.command.execute({ command: new BatchCommand(free ? [insert] : [addTrack, insert]) });
  if (insert.getTrackId() === null) throw new Error('字幕插入失败，请重试');
}
