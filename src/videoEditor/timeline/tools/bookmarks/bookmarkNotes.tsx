import type { EditorCore } from '../../../core/EditorCore';
import { useEditor } from '../../../core/hooks/useEditor';
import { usePlayheadValue } from '../../../core/hooks/usePlayheadTime';
import type { Bookmark } from '../../../model/project';
import type {
  PreviewOverlayDefinition,
  PreviewOverlayInstance,
  PreviewOverlaySpec,
} from '../../../preview/overlays/records';
import { bookmarksAtTime } from '../../bookmarks/bookmarks';
import styles from './bookmarks.module.css';

export const BOOKMARK_NOTES_OVERLAY: PreviewOverlayDefinition = { id: 'bookmark-notes', label: '书签备注' };

function notesAtPlayhead({ scenes, playback }: EditorCore): Bookmark[] {
  const bookmarks = scenes.getActiveSceneOrNull()?.bookmarks ?? [];
  return bookmarksAtTime({ bookmarks, time: playback.getCurrentTime() }).filter(({ note }) => note?.trim());
}

/** Follows the playhead by itself, so that the preview around it needn't. */
function BookmarkNotesHud() {
  const editor = useEditor();
  usePlayheadValue(() => JSON.stringify(notesAtPlayhead(editor)));
  return (
    <div aria-live="polite" className={styles.notes}>
      {notesAtPlayhead(editor).map(({ time, note, color }) => (
        <p key={time} style={{ borderLeftColor: color }}>
          {note}
        </p>
      ))}
    </div>
  );
}

const notes: PreviewOverlayInstance = {
  id: BOOKMARK_NOTES_OVERLAY.id,
  mount: { kind: 'hud', anchor: 'top-left', order: 0 },
  plane: 'over-interaction',
  pointerEvents: 'none',
  render: () => <BookmarkNotesHud />,
};

export function buildBookmarkNotesOverlay({ isVisible }: { isVisible: boolean }): PreviewOverlaySpec {
  return { definitions: [BOOKMARK_NOTES_OVERLAY], instances: isVisible ? [notes] : [] };
}
