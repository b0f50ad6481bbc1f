import { useEffect, useEffectEvent, useState } from 'react';
import { isEqual } from '@/canvas/model/plainValues';
import { formatPlayTime } from '@/canvas/nodes/players/waveBars';
import { spokenSeconds } from '@/common/speechText';
import { textModelFor, useTextModelChoice } from '@/generation/panels/textModelChoice';
import { Button } from '@/kit/controls/Button';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { TextArea } from '@/kit/controls/TextArea';
import { TextField } from '@/kit/controls/TextField';
import { useDraft } from '@/kit/drafts';
import { Select } from '@/kit/overlays/Select';
import { currentProject } from '@/projects/open/openProject';
import { longestVoiceSec } from '../model/predicates';
import { replacedText } from '../model/replacedText';
import { titleOfScript } from '../model/title';
import type { KouboOutputs } from '../records';
import type { KouboScriptRequest } from '../stages/scriptStage';
import { patchKoubo, patchParams, runStage, useKoubo, useKouboNode } from '../workbench/kouboState';
import { buildKouboPresetCatalog, readKouboUserPresets } from '../workbench/presets';
import styles from './steps.module.css';
import { KouboErrorBanner, KouboNotice, KouboRunButton, KouboStepHeader, NextStep, Section } from './widgets';

type Mode = KouboScriptRequest['mode'];

const modes = [
  { value: 'manual', label: '手动输入' },
  { value: 'link', label: '分享链接提取' },
  { value: 'rewrite', label: 'AI 改写' },
] as const;

const longestMinutes = Math.floor(longestVoiceSec / 60);

const charactersOf = (text: string) => [...text.replace(/\s/g, '')].length;

type ScriptDraft = Record<'text' | 'title' | 'link', string>;

const draftOf = (output: KouboOutputs['script'] | undefined): ScriptDraft => ({
  text: output?.text ?? '',
  title: output?.title ?? '',
  link: output?.sourceUrl ?? '',
});

/**
 * The typed text is a draft until it is saved. It gives way to the text that a run writes, or that an earlier voice or film
 * brings back, and can be had again.
 */
export function useScriptDraft(nodeId: string, output: KouboOutputs['script'] | undefined) {
  const saved = draftOf(output);
  const place = `${currentProject()?.id}/${nodeId}`;
  const isRewritten = output?.isRewritten;
  const [kept, keep] = useDraft(`koubo/${place}`, { saved, draft: saved, isRewritten });
  const [replaced, setReplaced] = useDraft(`koubo-replaced/${place}`, '');
  // A title that a run has only derived doesn't outdo one that was typed meanwhile.
  const typedTitle = output?.titleAuto && kept.draft.title !== kept.saved.title && kept.draft.title;
  const isCurrent = isEqual(kept.saved, saved);
  const draft = isCurrent ? kept.draft : { ...saved, ...(typedTitle && { title: typedTitle }) };
  const change = (fields: Partial<ScriptDraft>) =>
    keep({ saved, draft: { ...draft, ...fields }, isRewritten });
  // Were its own script brought back later, the draft that was typed over that would come too.
  const giveWay = useEffectEvent(() => {
    const { text } = kept.draft;
    const seen = { text: kept.saved.text, isRewritten: kept.isRewritten };
    if (text !== saved.text) setReplaced(replacedText({ text, seen, replaced }, saved.text));
    change({});
  });
  useEffect(() => {
    if (!isCurrent) giveWay();
  }, [isCurrent]);
  return [draft, change, replaced, setReplaced] as const;
}

/** Stands where the script is written, and where it would be paid for. */
export function UnsavedScript({ draft: { text, title } }: { draft: ScriptDraft }) {
  const { status, output } = useKoubo(({ stages }) => stages.script);
  if (status === 'running' || !output || (text === output.text && title === output.title)) return null;
  return (
    <small role="status" className={styles.warning}>
      文案的改动未保存，后续各步骤仍用上次保存的文案
    </small>
  );
}

/** The step for the presenter's words. All later stages are made from them. */
export function KouboScriptStep() {
  const nodeId = useKouboNode();
  const { status, output, updatedAt } = useKoubo(({ stages }) => stages.script);
  const speed = useKoubo(({ params }) => params.voice.speed);
  const presetKey = useKoubo(({ presets }) => presets.scriptPresetKey);
  const modelId = useKoubo(({ params }) => params.script?.modelId);
  const models = useTextModelChoice('kouboRewrite');
  const [presets] = useState(() => buildKouboPresetCatalog(readKouboUserPresets()).scriptPresets);
  const [draft, change, replaced, setReplaced] = useScriptDraft(nodeId, output);
  const { text, title, link } = draft;
  const [mode, setMode] = useState<Mode>('manual');
  const [startedMode, setStartedMode] = useState<Mode>();

  const isRunning = status === 'running';
  const seconds = spokenSeconds(text) / (speed || 1);
  const runs = (of: Mode) => isRunning && startedMode === of;

  function start(request: KouboScriptRequest) {
    setStartedMode(request.mode);
    setReplaced(request.mode === 'manual' ? '' : replacedText({ text, seen: output, replaced }));
    runStage(nodeId, 'script', request);
  }
  const typed = (): KouboScriptRequest => {
    // A title that was taken from the text follows the text.
    const isAutomatic = output?.titleAuto === true && title === output.title;
    const own = isAutomatic ? '' : title.trim();
    return { mode: 'manual', text, title: own || titleOfScript(text), titleAuto: !own };
  };
  const isSaved = text === output?.text && title === output?.title;
  function rewrite() {
    const instruction = presets.find(preset => preset.presetKey === presetKey)?.instruction;
    start({ mode: 'rewrite', instruction, ...(!isSaved && { draft: { text, title: title.trim() } }) });
  }

  return (
    <>
      <KouboStepHeader stage="script" title="文案" sub="后续各步骤均以此为输入" />
      {seconds > longestVoiceSec && (
        <KouboNotice resetKey={updatedAt}>
          {`根据当前文案的预估时长，已超过出镜视频这条路一次能出的 ${longestMinutes} 分钟上限， 无法采用「出镜视频对口型」形式，需改用静态人像图进行呈现。`}
        </KouboNotice>
      )}
      <KouboErrorBanner stage="script" />
      <Section title="标题">
        <TextField
          aria-label="标题"
          placeholder="选填，留空则自动从正文取"
          value={title}
          onChange={value => change({ title: value })}
        />
      </Section>
      <Section title="文案来源">
        <SegmentedControl aria-label="文案来源" value={mode} options={modes} onChange={setMode} />
        {mode === 'link' && (
          <div className={styles.row}>
            <TextField
              className={styles.wide}
              aria-label="分享链接"
              placeholder="粘贴抖音 / 快手 / 小红书分享链接"
              value={link}
              onChange={value => change({ link: value })}
            />
            <KouboRunButton
              running={runs('link')}
              runningLabel="提取中…"
              disabled={isRunning || !link.trim()}
              onClick={() => start({ mode: 'link', url: link.trim() })}
            >
              提取
            </KouboRunButton>
          </div>
        )}
        {mode === 'rewrite' && (
          <div className={styles.row}>
            <span>改写风格</span>
            <Select
              aria-label="文案预设"
              value={typeof presetKey === 'string' ? presetKey : ''}
              options={[
                { value: '', label: '不套预设' },
                ...presets.map(preset => ({ value: preset.presetKey, label: preset.title })),
              ]}
              onChange={key =>
                patchKoubo(nodeId, state => ({ presets: { ...state.presets, scriptPresetKey: key } }))
              }
            />
            <span>模型</span>
            <Select
              aria-label="改写模型"
              value={textModelFor('kouboRewrite', modelId)}
              options={models.options}
              onChange={id => patchParams(nodeId, 'script', { modelId: id })}
            />
            <KouboRunButton
              running={runs('rewrite')}
              runningLabel="改写中…"
              disabled={isRunning || !text.trim()}
              onClick={rewrite}
            >
              改写
            </KouboRunButton>
          </div>
        )}
      </Section>
      <Section title="正文">
        <TextArea
          rows={9}
          autoFocus={!text}
          aria-label="口播正文"
          placeholder="输入或粘贴口播正文"
          value={text}
          onChange={value => change({ text: value })}
        />
        <div className={styles.row}>
          <small className={styles.wide}>
            {`${charactersOf(text)} 字 · 估算 ${formatPlayTime(seconds)}`}
          </small>
          <UnsavedScript draft={draft} />
          {!isRunning && replaced.trim() && replaced !== text && (
            <Button
              variant="ghost"
              size="sm"
              onClick={() => {
                change({ text: replaced });
                setReplaced(text);
              }}
            >
              换回之前的文案
            </Button>
          )}
          <KouboRunButton
            running={runs('manual')}
            runningLabel="保存中…"
            disabled={isRunning || !text.trim()}
            isDone={isSaved}
            onClick={() => start(typed())}
          >
            保存文案
          </KouboRunButton>
          {isSaved && !isRunning && <NextStep after="script" />}
        </div>
      </Section>
    </>
  );
}
