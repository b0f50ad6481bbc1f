import { Button } from '@/kit/controls/Button';
import { useEditor } from '../../../core/hooks/useEditor';
import { isCaption } from '../../../model/captions';
import type { TextElement } from '../../../model/elements';
import { findTrack } from '../../../model/tracks';
import { resolveTransform } from '../../../render/elementLook';
import { readTextParams } from '../../../text/readText';
import { flowText } from '../../captions/flowText';
import type { ElementProps } from '../params/useElementPreviewEdit';
import styles from './sections.module.css';

/** The words, place and scale of a text belong to it alone. Its font size is worked out from the scale. */
const ownParams = /^(content|words|fontSize|transform\.(position|scale)[XY])$/;

const scaleOf = (element: TextElement) => Math.abs(resolveTransform(element).scaleY) || 1;

/** Styles the captions of a track, which are many, as one. Titles among them keep their own style. */
export function ApplyTextStyleToTrackButton({ element, trackId }: ElementProps<TextElement>) {
  const { project, timeline } = useEditor();
  const others = useEditor(editor => {
    const tracks = editor.timeline.getShownTracks();
    return tracks && findTrack(tracks, trackId)?.elements;
  })?.filter(
    (other): other is TextElement =>
      other.type === 'text' && other.id !== element.id && isCaption(other) === isCaption(element),
  );
  if (!others?.length) return null;

  function apply() {
    const { canvasSize } = project.getActive().settings;
    const style = Object.fromEntries(
      Object.entries(element.params).filter(([name]) => !ownParams.test(name)),
    );
    // The size that is seen: one that was pulled with the mouse is handed on as one of the font.
    const size = readTextParams({ element }).fontSize * scaleOf(element);
    const updates = (others ?? []).map(other => {
      const params = { ...other.params, ...style, fontSize: size / scaleOf(other) };
      return { trackId, elementId: other.id, patch: { params: flowText(other, params, canvasSize) } };
    });
    timeline.updateElements({ updates });
  }
  return (
    <div className={styles.footer}>
      <Button variant="secondary" size="sm" onClick={apply}>
        样式应用到本轨全部文字（{others.length}）
      </Button>
    </div>
  );
}
