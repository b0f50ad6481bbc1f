import { memo, useLayoutEffect } from 'react';
import { LateFailure } from '@/kit/late/LateFailure';
import { PartBoundary } from '@/kit/late/PartBoundary';
import { LipSyncCard } from './model/lipSync/LipSyncCard';
import { ConsolePrompt } from './prompt/ConsolePrompt';
import { focusFromAround } from './prompt/editor/mirror';
import { ReferenceRow } from './references/strip/ReferenceRow';
import styles from './shell/body.module.css';
import { ConsoleShell } from './shell/ConsoleShell';
import { ControlConsole } from './shell/ControlConsole';
import { isDockedLeft, useConsoleLayout } from './shell/layout';
import { startConsole } from './start';
import { promptInputRef, useConsole } from './store';

/** The console of the open project. It takes no inputs: each piece subscribes to what it shows. */
export const GenerationConsole = memo(function GenerationConsole() {
  useLayoutEffect(startConsole, []);
  const dockedLeft = useConsoleLayout(isDockedLeft);
  const isLipSyncTask = useConsole(state => state.taskType === 'LIP_SYNC');
  return (
    <ConsoleShell narrow={isLipSyncTask}>
      <PartBoundary failed={redraw => <LateFailure onRetry={redraw} isRetrying={false} isBroken />}>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: only leads to the field, which Tab reaches */}
        <div className={styles.promptSection} onMouseDown={focusFromAround(promptInputRef)}>
          <ReferenceRow dockedLeft={dockedLeft} />
          {isLipSyncTask ? <LipSyncCard /> : <ConsolePrompt />}
        </div>
        <ControlConsole dockedLeft={dockedLeft} />
      </PartBoundary>
    </ConsoleShell>
  );
});
