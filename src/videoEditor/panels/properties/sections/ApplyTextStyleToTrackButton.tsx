import { Button } from '@/kit/controls/Button';
import { useEditor } from '../../../core/hooks/useEditor';
import type { TextElement } from '../../../model/elements';
import { findTrack } from '../../../model/tracks';
import type { ElementProps } from '../params/useElementPreviewEdit';
import styles from './sections.module.css';

/** What a text says, where it stands and how large it was drawn up belong to it alone. */
const ownParams = /^(content|transform\.(position|scale)[XY])$/;

/** For captions, which stand by the hundred on one track and are styled as one. */
export function ApplyTextStyleToTrackButton({ element, trackId }: ElementProps<TextElement>) {
  const { timeline } = useEditor();
  const otherIds = useEditor(editor => {
    const tracks = editor.timeline.getShownTracks();
    const elements = (tracks && findTrack({ tracks, trackId })?.elements) ?? [];
    return elements.filter(({ type, id }) => type === 'text' && id !== element.id).map(({ id }) => id);
  });
  if (otherIds.length === 0) return null;

  function apply() {
    const style = Object.entries(element.params).filter(([name]) => !ownParams.test(name));
    const params = Object.fromEntries(style);
    timeline.updateElements({
      updates: otherIds.map(elementId => ({ trackId, elementId, patch: { params } })),
    });
  }
  return (
    <div className={styles.footer}>
      <Button variant="secondary" size="sm" onClick={apply}>
        样式应用到本轨全部文字（{otherIds.length}）
      </Button>
    </div>
  );
}
