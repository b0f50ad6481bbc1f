/*
 * Lays out the talking-head production: steps on the left, the chosen step's form in the middle,
 * results on the right. Which step is open is state of the workbench alone, while everything about
 * the production is read from the node whose id is handed down by context. Steps get the setter
 * through a second context, so that they can lead the user on to another one.
 */
import { Clapperboard } from 'lucide-react';
import { useState } from 'react';
import { classNames } from '@/kit/classNames';
import { usePanelTracking } from '@/platform/telemetry/usePanelTracking';
import type { OverlayProps } from '../../frame/records';
import { WorkbenchFrame } from '../../frame/WorkbenchFrame';
import { stageNames, stageOrder } from '../model/stageNames';
import { kouboStageBadge } from '../model/statusTexts';
import type { KouboStageName } from '../records';
import { KouboAvatarStep } from '../steps/AvatarStep';
import { KouboCoverStep } from '../steps/CoverStep';
import { KouboFinalStep } from '../steps/FinalStep';
import { KouboScriptStep } from '../steps/ScriptStep';
import { KouboSubtitleStep } from '../steps/SubtitleStep';
import { KouboVoiceStep } from '../steps/VoiceStep';
import { KouboTitle } from './KouboTitle';
import { KouboNodeContext, KouboStepContext, useKoubo, wholeKoubo } from './kouboState';
import { KouboResultPanel } from './ResultPanel';
import styles from './workbench.module.css';

/**
 * Keyed by stage name, since the open step's name picks its form from here.
 */
const steps = {
  script: KouboScriptStep,
  voice: KouboVoiceStep,
  avatar: KouboAvatarStep,
  subtitle: KouboSubtitleStep,
  final: KouboFinalStep,
  cover: KouboCoverStep,
};

/**
 * One entry of the navigation. Its badge is worked out from the whole production and not from its
 * own stage alone, so it renders again whenever the state changes its identity.
 */
function StepItem({ stage, step, onChoose }: { stage: KouboStageName; step: string; onChoose(): void }) {
  const { tone, label, desc } = kouboStageBadge(useKoubo(wholeKoubo), stage);
  return (
    <button
      type="button"
      className={classNames(styles.step, step === stage && styles.current)}
      aria-current={step === stage ? 'step' : undefined}
      onClick={onChoose}
    >
      <span>
        <strong>{stageNames[stage]}</strong>
        <span className={`cx-fine ${styles.tone}`} data-tone={tone}>
          {label}
        </span>
      </span>
      {desc && <small className="cx-fine">{desc}</small>}
    </button>
  );
}

/**
 * Leads from a script to a presenter who speaks it. The workbench only shows the production and starts stages, which go
 * on when it is closed.
 */
export function KouboWorkbench({ request: { nodeId }, onClose }: OverlayProps<{ nodeId: string }>) {
  // Kept in memory only, so a newly mounted workbench begins at the script again.
  const [step, setStep] = useState<KouboStageName>('script');
  usePanelTracking('studio.koubo');
  const Step = steps[step];
  // Shared by the ordered stages and the cover, which stands apart because it can be made at any
  // time.
  const item = (stage: KouboStageName) => (
    <StepItem key={stage} stage={stage} step={step} onChoose={() => setStep(stage)} />
  );
  // The pane is keyed by step: a change of step builds it anew, which resets its scroll position
  // and drops what the last form held in local state.
  return (
    <KouboNodeContext value={nodeId}>
      <WorkbenchFrame
        title="口播"
        icon={<Clapperboard size={16} />}
        subject={<KouboTitle />}
        onClose={onClose}
        ignoresEscape
      >
        <div className={styles.body}>
          <nav aria-label="制作流程" className={styles.steps}>
            <h3>按顺序完成</h3>
            {stageOrder.map(item)}
            <hr />
            <h3>可随时进行</h3>
            {item('cover')}
          </nav>
          <main key={step} className={styles.pane}>
            <KouboStepContext value={setStep}>
              <Step />
            </KouboStepContext>
          </main>
          <KouboResultPanel />
        </div>
      </WorkbenchFrame>
    </KouboNodeContext>
  );
}
