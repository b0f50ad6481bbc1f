import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { withStage } from '../model/state';
import type { KouboCaption } from '../records';
import { asrModel, heardBefore, subtitlesOf } from '../stages/subtitleStage';
import { patchKoubo, useKoubo, useKouboNode } from '../workbench/kouboState';
import { CommittedField } from './CommittedField';
import { clampSubtitleEdit } from './clampSubtitleEdit';
import styles from './steps.module.css';
import { EarlierVoice, KouboErrorBanner, KouboStepHeader, Section, StageRun, StaleNotice } from './widgets';

function Line({
  line,
  index,
  change,
}: {
  line: KouboCaption;
  index: number;
  change(edit: Partial<KouboCaption>): void;
}) {
  const name = `第 ${index + 1} 句`;
  const time = (field: 'start' | 'end', label: string) => (
    <CommittedField
      type="number"
      step={0.1}
      min={0}
      className={styles.time}
      aria-label={`${name}${label}秒`}
      value={String(Math.round(line[field] * 100) / 100)}
      onCommit={text => change({ [field]: Number(text) || 0 })}
    />
  );
  return (
    <li>
      {time('start', '起点')}
      <span aria-hidden>→</span>
      {time('end', '终点')}
      <CommittedField
        className={styles.wide}
        aria-label={`${name}字幕`}
        value={line.text}
        onCommit={text => change({ text })}
      />
    </li>
  );
}

const mayReplace = () =>
  confirmDialog({
    title: '重新识别字幕？',
    message: '手动修改过的字幕会被新的识别结果替换。',
    confirmLabel: '重新识别',
  });

/** When each line is shown, and what it says. What stands here is burnt into the film. */
export function KouboSubtitleStep() {
  const nodeId = useKouboNode();
  const segments = useKoubo(({ stages }) => stages.subtitle.output?.segments) ?? [];
  const { isCorrected, isOtherText } = useKoubo(({ stages }) => stages.subtitle.output) ?? {};
  const isPaid = useKoubo(({ stages }) => !heardBefore(stages));

  const edit = (index: number, change: Partial<KouboCaption>) =>
    patchKoubo(nodeId, ({ stages }) => {
      const { output } = stages.subtitle;
      if (!output) return undefined;
      const voiceSec = stages.voice.output?.durationSec ?? 0;
      const edited = clampSubtitleEdit(output.segments, index, change, voiceSec);
      const corrected = { ...output, ...subtitlesOf(edited), isCorrected: true } as const;
      return { stages: withStage(stages, 'subtitle', { output: corrected }) };
    });

  return (
    <>
      <KouboStepHeader stage="subtitle" title="字幕" sub="时间轴取自配音识别，文字以文案为准" />
      <KouboErrorBanner stage="subtitle" />
      <StaleNotice
        stage="subtitle"
        what="配音或文案已更新，当前字幕与之不一致。"
        kept="文字仍保留，重新识别后才会覆盖。"
      />
      <Section title="识别">
        <small>引擎：模力方舟 whisper-large</small>
        <EarlierVoice />
        <StageRun
          stage="subtitle"
          runningLabel="识别中…"
          mayStart={isCorrected && mayReplace}
          price={isPaid ? { modelId: asrModel, taskType: 'ASR' } : undefined}
        />
      </Section>
      {segments.length > 0 && (
        <Section title={`识别结果 · ${segments.length} 段`}>
          {isOtherText && (
            <small role="status" className={styles.warning}>
              文案和这段配音对不上，所以没有采用文案：下面是识别出的文字，请核对。
            </small>
          )}
          <ol className={styles.lines}>
            {segments.map((line, index) => (
              <Line key={index} line={line} index={index} change={change => edit(index, change)} />
            ))}
          </ol>
        </Section>
      )}
    </>
  );
}
