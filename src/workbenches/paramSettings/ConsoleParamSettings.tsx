/*
 * Connects the parameter panel to the console. The panel is filled from the console's state as
 * read at render, without subscribing to it, and applying writes the choices to the console and
 * then to storage.
 */
import { changeChoices, consoleChoices } from '@/console/options/consoleOptions';
import { noChoices } from '@/console/options/records';
import { storeChoices } from '@/console/options/storedChoices';
import { useConsole } from '@/console/store';
import type { OverlayProps } from '../frame/records';
import { ParamSettingsPanel } from './ParamSettingsPanel';
import { type ParamSettings, paramsOf, suffixWithAngle } from './params';

function applyToConsole(params: ParamSettings): void {
  const { filmFilter = '', style = '' } = params;
  // An empty view mode falls back to the default one.
  const viewMode = params.viewMode || noChoices.viewMode;
  const { prefixSuffix, viewMode: before } = consoleChoices(useConsole.getState());
  const suffixPrompt = suffixWithAngle(prefixSuffix.suffixPrompt, params);
  // `viewMode` is included only when it differs from the present one, so an unchanged mode is
  // neither set nor stored again.
  const choices = {
    filmFilter,
    style,
    prefixSuffix: { ...prefixSuffix, suffixPrompt },
    ...(viewMode !== before && { viewMode }),
  };
  changeChoices(choices);
  storeChoices(choices);
}

export const ConsoleParamSettings = ({ onClose }: OverlayProps<unknown>) => (
  <ParamSettingsPanel
    currentParams={paramsOf(consoleChoices(useConsole.getState()))}
    onApply={applyToConsole}
    onClose={onClose}
  />
);
