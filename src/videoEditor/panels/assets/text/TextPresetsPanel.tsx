/*
 * Lists the text presets as cards that can be dragged to the timeline or added at the playhead.
 * Each preset is first resolved for the project's canvas size, and both ways use that result, so
 * they give the same text size and position. After an added text is inserted, `typeNewText` takes
 * over.
 */
import type { EditorCore } from '../../../core/EditorCore';
import { useEditor } from '../../../core/hooks/useEditor';
import { buildTextElement } from '../../../model/buildElements';
import type { MediaTime } from '../../../model/time';
import { fitAtPlayhead } from '../../../timeline/edits/textAtPlayhead';
import { PanelView } from '../../../ui/PanelView';
import { typeNewText } from '../../properties/propertiesTabStore';
import { AssetCard } from '../card/AssetCard';
import { CardGrid } from '../card/CardGrid';
import { textPresetPreviewStyle } from './textPresetPreviewStyle';
import { DEFAULT_PRESET_CANVAS_SIZE, resolveTextPreset, TEXT_PRESETS, type TextPreset } from './textPresets';
import styles from './textPresets.module.css';

/**
 * Without an active project the cards still need a size to resolve their presets for.
 */
const selectCanvasSize = ({ project }: EditorCore) =>
  project.getActiveOrNull()?.settings.canvasSize ?? DEFAULT_PRESET_CANVAS_SIZE;

function TextPresetCard({ preset }: { preset: TextPreset }) {
  const editor = useEditor();
  const raw = resolveTextPreset({ preset, canvasSize: useEditor(selectCanvasSize) });
  const content = String(raw.params.content ?? '');

  function add({ currentTime: startTime }: { currentTime: MediaTime }) {
    // Without an active scene there is no timeline to insert into, so the click does nothing.
    if (!editor.scenes.getActiveSceneOrNull()) return;
    // Fitted before the insertion, so the timeline receives the final times.
    const element = fitAtPlayhead(editor, buildTextElement({ raw, startTime }));
    editor.timeline.insertElement({ element, placement: { mode: 'auto' } });
    typeNewText(editor);
  }

  // The preview is styled from the preset's own params, not from `raw`, whose font size is meant
  // for the canvas. A preset without content shows its name.
  return (
    <AssetCard
      name={preset.name}
      aspectRatio={1}
      preview={
        <div className={styles.preview}>
          <span className="cx-cut" style={textPresetPreviewStyle(preset.params)}>
            {content || preset.name}
          </span>
        </div>
      }
      dragData={{ ...raw, type: 'text', id: `text-preset-${preset.id}`, content }}
      onAddToTimeline={add}
    />
  );
}

export function TextPresetsPanel() {
  return (
    <PanelView title="文字">
      <CardGrid>
        {TEXT_PRESETS.map(preset => (
          <TextPresetCard key={preset.id} preset={preset} />
        ))}
      </CardGrid>
    </PanelView>
  );
}
