/*
 * Connects the row of feature buttons to the console's stores: choices are read from the store,
 * and changes, stored choices and appended prompt text go back through the handlers passed down.
 * While mounted, it also watches three stores and closes the open panels when the layout or mode
 * around them changes.
 */
import { useEffect } from 'react';
import { useShallow } from 'zustand/shallow';
import { together } from '@/common/together';
import { setPrompt } from '../prompt/controller';
import { useConsoleLayout } from '../shell/layout';
import { isConsoleCollapsed, useConsoleVisibility } from '../shell/visibility';
import { promptInputRef, useConsole } from '../store';
import { ShotActions } from '../storyboard/ShotActions';
import { refuseMoreWords } from '../storyboard/sentShots';
import { changeChoices, consoleChoices } from './consoleOptions';
import { FeatureButtonsRow } from './FeatureButtonsRow';
import { useConsolePanels } from './panels/useConsolePanels';
import { storeChoices } from './storedChoices';

/**
 * Reads the prompt at the time of the call. Empty parts are dropped, so an empty prompt gets no
 * leading comma, while "猫 " and " 三分构图" give "猫, 三分构图".
 */
function appendToPrompt(text: string) {
  setPrompt([useConsole.getState().prompt.trimEnd(), text.trim()].filter(Boolean).join(', '));
}

/** A panel must not outstay its button, nor lie over a menu. Answers how to stop. */
function whenButtonsGiveWay(close: () => void): () => void {
  // Joins the three subscriptions into one stop function, which the effect returns as its cleanup.
  return together(
    useConsole.subscribe((now, before) => {
      // Opening a menu or switching to another one counts; closing one does not.
      const opensMenu = now.activeMenu !== null && now.activeMenu !== before.activeMenu;
      if (now.advOpen !== before.advOpen || opensMenu || now.mode !== before.mode) close();
    }),
    useConsoleLayout.subscribe((now, before) => now.barDock !== before.barDock && close()),
    useConsoleVisibility.subscribe(visibility => isConsoleCollapsed(visibility) && close()),
  );
}

/** The option panels on the console's own choices. A sound takes none of them, nor does lip-sync. */
export function ConsoleFeatureRow() {
  const panels = useConsolePanels({ promptInputRef, controlHistoryRoot: true });
  // Shallow comparison avoids a render when the selector returns a new object with equal fields.
  const choices = useConsole(useShallow(consoleChoices));
  const mode = useConsole(state => state.mode);
  const appendRefusal = useConsole(refuseMoreWords);
  const isLipSyncTask = useConsole(state => state.taskType === 'LIP_SYNC');
  useEffect(() => whenButtonsGiveWay(panels.closeAllPanels), [panels.closeAllPanels]);
  // Stands after the hooks, since React needs the same hooks in each render.
  if (mode === 'AUDIO' || isLipSyncTask) return null;
  return (
    <FeatureButtonsRow
      panels={panels}
      choices={choices}
      textOnly={mode === 'TEXT'}
      onChange={changeChoices}
      onStore={storeChoices}
      onAppendPrompt={appendToPrompt}
      appendRefusal={appendRefusal}
      extraAction={<ShotActions />}
    />
  );
}
