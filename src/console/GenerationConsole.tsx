import { memo, useLayoutEffect } from 'react';
import { PromptField } from './prompt/field/PromptField';
import { tokenizePrompt } from './prompt/text/tokens';
import { useReferences } from './references/store';
import { ReferenceRow } from './references/strip/ReferenceRow';
import { handlePrimaryRun } from './run/primaryRun';
import styles from './shell/body.module.css';
import { ConsoleShell } from './shell/ConsoleShell';
import { ControlConsole } from './shell/ControlConsole';
import { isDockedLeft, useConsoleLayout } from './shell/layout';
import { startConsole } from './start';
import { promptInputRef, useConsole } from './store';

function ConsolePrompt() {
  const prompt = useConsole(state => state.prompt);
  const tokens = tokenizePrompt({ ...useReferences(), prompt, mentionedAssets: [] });
  return (
    <PromptField
      {...{ prompt, tokens }}
      inputRef={promptInputRef}
      placeholder="描述你想要的画面"
      onChange={next => useConsole.setState({ prompt: next })}
      onSubmit={handlePrimaryRun}
    />
  );
}

/** The console of the open project. It takes no inputs: each piece subscribes to what it shows. */
export const GenerationConsole = memo(function GenerationConsole() {
  useLayoutEffect(startConsole, []);
  const dockedLeft = useConsoleLayout(isDockedLeft);
  const isLipSyncTask = useConsole(state => state.activeTaskType === 'LIP_SYNC');
  return (
    <ConsoleShell narrow={isLipSyncTask}>
      <div className={styles.promptSection}>
        <ReferenceRow dockedLeft={dockedLeft} />
        {!isLipSyncTask && <ConsolePrompt />}
      </div>
      <ControlConsole dockedLeft={dockedLeft} />
    </ConsoleShell>
  );
});
