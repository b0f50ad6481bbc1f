/*
 * Lists the registered transitions as cards that can be dragged onto a seam or added by a click. A
 * drag carries only the transition's type. A click goes through `addTransition`, which looks for a
 * seam from the selected elements and the playhead, and adds nothing when there is none or its
 * track is locked.
 */
import { refuseLockedTrack } from '../../../actions/editableSelection';
import type { EditorCore } from '../../../core/EditorCore';
import { useEditor } from '../../../core/hooks/useEditor';
import { SEAM_SEARCH_TOLERANCE } from '../../../timeline/transitions/seams';
import {
  type TransitionDefinition,
  transitionRegistry,
} from '../../../timeline/transitions/transitionRegistry';
import { PanelView } from '../../../ui/PanelView';
import { toast } from '../../../ui/toast';
import styles from '../assets.module.css';
import { AssetCard } from '../card/AssetCard';
import { CardGrid } from '../card/CardGrid';
import { findTransitionTarget } from './findTransitionTarget';
import { TransitionPreviewTile } from './TransitionPreviewTile';

function addTransition(editor: EditorCore, type: string): void {
  const { scenes, selection, playback, timeline } = editor;
  // Tracks, selection and playhead are read at the moment of the click, so the card needn't follow
  // them while it is shown.
  const target = findTransitionTarget({
    tracks: scenes.getActiveScene().tracks,
    selectedElements: selection.getSelectedElements(),
    playheadTime: playback.getCurrentTime(),
    tolerance: SEAM_SEARCH_TOLERANCE,
  });
  if (!target) toast.warning('请把播放头放在两个片段的接缝处');
  else if (!refuseLockedTrack(editor, target)) timeline.addTransition({ ...target, type });
}

function TransitionCard({ definition }: { definition: TransitionDefinition }) {
  const editor = useEditor();
  const { type, name } = definition;
  // The time that the card passes to `onAddToTimeline` is ignored, because a transition belongs to
  // a seam and not to a free point in time.
  return (
    <AssetCard
      name={name}
      aspectRatio={1}
      preview={<TransitionPreviewTile definition={definition} />}
      dragData={{ type: 'transition', id: type, name, transitionType: type }}
      onAddToTimeline={() => addTransition(editor, type)}
    />
  );
}

export function TransitionsPanel() {
  return (
    <PanelView title="转场">
      <p className={styles.hint}>拖到两个片段的接缝上，或选中片段后点「+」加到它右侧的接缝。</p>
      <CardGrid>
        {transitionRegistry.getAll().map(definition => (
          <TransitionCard key={definition.type} definition={definition} />
        ))}
      </CardGrid>
    </PanelView>
  );
}
