/*
 * Lists the registered effects in two sections and adds one at a click. Each section filters the
 * registry by its scope and passes that scope to its cards, whose add button looks up the matching
 * way to add in addEffect. The track way inserts a new effect element at the playhead; the element
 * way attaches the effect to the selected clip.
 */
import { refuseLockedTrack } from '../../../actions/editableSelection';
import type { EditorCore } from '../../../core/EditorCore';
import { useEditor } from '../../../core/hooks/useEditor';
import { buildEffectElement, effectRegistry } from '../../../effects/effectRegistry';
import type { EffectDefinition, EffectScope } from '../../../effects/records';
import { isVisualElement, VISUAL_ELEMENT_TYPES } from '../../../model/elements';
import { endWithPictures } from '../../../timeline/edits/textAtPlayhead';
import { PanelView } from '../../../ui/PanelView';
import { toast } from '../../../ui/toast';
import styles from '../assets.module.css';
import { AssetCard } from '../card/AssetCard';
import { CardGrid } from '../card/CardGrid';
import { EffectPreviewTile } from './EffectPreviewTile';

/**
 * Chosen by the section, not by the effect: one that has both scopes appears twice, and each of
 * its cards adds it in its own section's way.
 */
const addEffect: Record<EffectScope, (editor: EditorCore, effectType: string) => void> = {
  track(editor, effectType) {
    const built = buildEffectElement({ effectType, startTime: editor.playback.getCurrentTime() });
    const element = endWithPictures(editor, built);
    editor.timeline.insertElement({ element, placement: { mode: 'auto', trackType: 'effect' } });
  },
  element(editor, effectType) {
    const { timeline, selection } = editor;
    const [ref, ...others] = selection.getSelectedElements();
    // Falsy for an empty selection, for two or more elements and for a reference that finds
    // nothing; all of these end in the same warning. The lock is checked only after that.
    const element = ref && others.length === 0 && timeline.getElementByRef(ref);
    if (!element || !isVisualElement(element)) toast.warning('请先选中一个画面元素');
    else if (!refuseLockedTrack(editor, ref)) timeline.addClipEffect({ ...ref, effectType });
  },
};

function EffectCard({ effect, sectionScope }: { effect: EffectDefinition; sectionScope: EffectScope }) {
  const editor = useEditor();
  const { type: effectType, name, scope } = effect;
  // Follows from the effect's own scopes, so its cards carry the same drag data in both sections.
  // The list is empty for an effect without the element scope.
  const targetElementTypes = scope.includes('element') ? VISUAL_ELEMENT_TYPES : [];
  return (
    <AssetCard
      name={name}
      aspectRatio={1}
      preview={<EffectPreviewTile effectType={effectType} />}
      dragData={{ type: 'effect', id: effectType, name, effectType, targetElementTypes }}
      onAddToTimeline={() => addEffect[sectionScope](editor, effectType)}
    />
  );
}

interface EffectSectionProps {
  scope: EffectScope;
  title: string;
  hint: string;
}

function EffectSection({ scope, title, hint }: EffectSectionProps) {
  const effects = effectRegistry.getAll().filter(effect => effect.scope.includes(scope));
  // Leaves out the heading and hint too when no effect has this scope.
  if (effects.length === 0) return null;
  return (
    <section aria-label={title} className={styles.section}>
      <h3 className={styles.heading}>{title}</h3>
      <p className={styles.hint}>{hint}</p>
      <CardGrid>
        {effects.map(effect => (
          <EffectCard key={effect.type} effect={effect} sectionScope={scope} />
        ))}
      </CardGrid>
    </section>
  );
}

export function EffectsPanel() {
  return (
    <PanelView title="特效">
      <EffectSection scope="track" title="画面特效" hint="放在特效轨上，作用于它下方的所有画面" />
      <EffectSection scope="element" title="元素特效" hint="挂在单个元素上，只作用于选中的那一个" />
    </PanelView>
  );
}
