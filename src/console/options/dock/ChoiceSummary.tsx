/*
 * Renders the footer of a dock panel: a hint while nothing is chosen, otherwise the preset's name,
 * its description and the composed prompt words. It holds no state and looks everything up by
 * `selectedId` in the shared option sources.
 */
import { composeStylePrompt } from '@/generation/prompt/stylePrompt';
import panel from '../panels/panel.module.css';
import { nameOfChoice } from '../sources/mergedPrompts';
import { useConsoleOptionSources } from '../sources/optionSources';
import styles from './dock.module.css';
import { isEmptyPresetId, type PresetModule, presetFields } from './modules';

/** Shows the chosen preset under every tab, with the very words that it adds to a prompt. */
export function ChoiceSummary({ module, selectedId }: { module: PresetModule; selectedId: string }) {
  const { mergedPrompts, dockPresets, customOptions } = useConsoleOptionSources();
  // Only this module's field is filled in, so the choices of other modules aren't passed along.
  const added = composeStylePrompt({ prompts: mergedPrompts, [presetFields[module]]: selectedId });
  // The user's own presets are searched first and win if ids are equal. An unknown id yields no
  // description.
  const { description } =
    [...(customOptions ?? []), ...dockPresets[module].options].find(({ id }) => id === selectedId) ?? {};
  return (
    <footer className={`${panel.footer} ${styles.choice}`}>
      {isEmptyPresetId(selectedId) ? (
        <p className="cx-cut cx-note">选中的预设会接在提示词后面</p>
      ) : (
        <>
          <p className="cx-cut cx-note">
            <b>{nameOfChoice(mergedPrompts, module, selectedId)}</b>
            {description !== added && description}
          </p>
          <p className="cx-cut" title={added}>
            {added}
          </p>
        </>
      )}
    </footer>
  );
}
