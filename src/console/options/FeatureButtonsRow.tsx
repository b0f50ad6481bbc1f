import type { ReactNode } from 'react';
import { CameraSettingsPanel } from './camera/CameraSettingsPanel';
import { DockPanel } from './dock/DockPanel';
import { FavoritesDockPanel } from './dock/FavoritesDockPanel';
import { presetFields, presetModules } from './dock/modules';
import type { ConsolePanels } from './panels/useConsolePanels';
import { PrefixSuffixPanel } from './prefixSuffix/PrefixSuffixPanel';
import type { OptionChoices } from './records';

interface FeatureButtonsRowProps {
  panels: ConsolePanels;
  choices: OptionChoices;
  onChange(change: Partial<OptionChoices>): void;
  /** Keeps a choice for the next start. Without it nothing is stored. */
  onStore?(kept: Partial<OptionChoices>): void;
  /** A run of text takes the prefix and the suffix, and nothing that describes a picture. */
  textOnly?: boolean;
  /** Brings the modules that have favourites only, whose words join the prompt. */
  onAppendPrompt?(text: string): void;
  /** Why no words can join the prompt now. */
  appendRefusal?: string;
  extraAction?: ReactNode;
}

const favoriteOnlyModules = ['composition', 'camera'] as const;

/** The buttons of the option panels, as items of their host's row. */
export function FeatureButtonsRow(props: FeatureButtonsRowProps) {
  const { panels, choices, onChange, onStore, textOnly, onAppendPrompt, extraAction } = props;
  const { prefixSuffix, cameraSettings } = choices;
  function select(change: Partial<OptionChoices>) {
    onChange(change);
    onStore?.(change);
  }
  return (
    <>
      <PrefixSuffixPanel
        control={panels.controlOf('prefixSuffix')}
        prefixSuffix={prefixSuffix}
        onChange={next => select({ prefixSuffix: next })}
      />
      {!textOnly && (
        <>
          <CameraSettingsPanel
            control={panels.controlOf('cameraSettings')}
            cameraSettings={cameraSettings}
            onChange={next => select({ cameraSettings: next })}
          />
          {presetModules.map(module => (
            <DockPanel
              key={module}
              module={module}
              control={panels.controlOf(module)}
              selectedId={choices[presetFields[module]]}
              onSelect={id => select({ [presetFields[module]]: id })}
            />
          ))}
          {onAppendPrompt &&
            favoriteOnlyModules.map(module => (
              <FavoritesDockPanel
                key={module}
                module={module}
                control={panels.controlOf(module)}
                refusal={props.appendRefusal}
                onAppendPrompt={onAppendPrompt}
              />
            ))}
        </>
      )}
      {extraAction}
    </>
  );
}
