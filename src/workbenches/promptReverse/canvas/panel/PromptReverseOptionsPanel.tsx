import { useState } from 'react';
import { TutorialButton } from '@/account/tutorials/TutorialDialog';
import type { ToolbarMenuProps } from '@/canvas/nodes/registry/records';
import { sendWindowEvent } from '@/common/windowEvents';
import { listSeeingTextModels } from '@/generation/panels/textModelChoice';
import { Button } from '@/kit/controls/Button';
import { Switch } from '@/kit/controls/Switch';
import { InfoHintButton, infoHintGroup } from '@/kit/overlays/InfoHintButton';
import { Popover } from '@/kit/overlays/Popover';
import { Select } from '@/kit/overlays/Select';
import { getCurrentTextModelCatalog } from '@/models/text/catalogue/currentCatalogue';
import { platformHost } from '@/platform/platformHost';
import { defaultReverseOptions, rememberReverseOptions } from '../../config/options';
import type { PromptReverseOptions } from '../../records';
import { wouldGoOn } from '../runs/rerun';
import { GoalFields } from './GoalFields';
import styles from './panel.module.css';

const hints = {
  model: '看图分析和改写提示词都用它；当前模型没有可用渠道时可换一个。',
  bgm: '分析并生成 BGM：开启后会多听一遍音轨，分析配乐的风格、节奏与进出时间。关闭后仍核查并保留人声、环境声与音效。',
  subtitles: '分析并生成字幕：开启后复刻原片已有字幕；原片没有字幕时不新增。关闭不影响人声和商品文字。',
};

const listAnalysisModels = () => listSeeingTextModels(getCurrentTextModelCatalog());

/** Chooses how a picture or film is reversed, and starts it. */
export function PromptReverseOptionsPanel({ node, anchor, onClose }: ToolbarMenuProps) {
  const mediaKind = node.data.video ? 'video' : 'image';
  const [models] = useState(listAnalysisModels);
  const [options, setOptions] = useState((): PromptReverseOptions => {
    const { analysisModel, ...kept } = defaultReverseOptions(mediaKind);
    const isOffered = models.some(({ id }) => id === analysisModel);
    return isOffered ? { ...kept, analysisModel } : kept;
  });
  const [openHint, setOpenHint] = useState<keyof typeof hints>();
  const canResume = mediaKind === 'video' && wouldGoOn(node, options);
  const change = (patch: Partial<PromptReverseOptions>) => setOptions({ ...options, ...patch });

  const hint = (name: keyof typeof hints, label: string) => (
    <InfoHintButton
      label={label}
      text={hints[name]}
      open={openHint === name}
      onToggle={() => setOpenHint(openHint === name ? undefined : name)}
      onClose={() => setOpenHint(undefined)}
    />
  );

  function start() {
    const { analysisModel, bgmEnabled, ...kept } = options;
    const chosen: PromptReverseOptions = {
      ...kept,
      ...(analysisModel && { analysisModel }),
      ...(bgmEnabled && { bgmEnabled }),
    };
    rememberReverseOptions(mediaKind, chosen);
    sendWindowEvent('prompt-reverse-start', { nodeId: node.id, mediaKind, options: { ...chosen } });
    onClose();
  }

  return (
    <Popover open anchorEl={anchor} onClose={onClose} group={infoHintGroup}>
      <div
        role="dialog"
        aria-label="提示词反推"
        className={`cx-panel ${styles.panel}`}
        onPointerDown={event => {
          setOpenHint(undefined);
          event.stopPropagation();
        }}
      >
        <header className="cx-ends">
          <strong>提示词反推</strong>
          <TutorialButton featureKey="prompt_reverse" title="提示词反推 · 教学视频" />
        </header>
        <GoalFields mediaKind={mediaKind} goal={options} onChange={change} />
        <div className={styles.field}>
          <span className="cx-row cx-near">分析模型{hint('model', '分析模型')}</span>
          <Select
            aria-label="分析模型"
            value={options.analysisModel ?? ''}
            options={[
              { value: '', label: '默认模型' },
              ...models.map(({ id, name }) => ({ value: id, label: name })),
            ]}
            popoverGroup={infoHintGroup}
            onChange={analysisModel => change({ analysisModel: analysisModel || undefined })}
          />
        </div>
        {mediaKind === 'video' && (
          <div className={styles.switches}>
            <span className="cx-row cx-near">
              <Switch
                label="分析 BGM"
                checked={options.bgmEnabled === true}
                onChange={isOn => change({ bgmEnabled: isOn || undefined })}
              />
              {hint('bgm', '分析 BGM')}
            </span>
            <span className="cx-row cx-near">
              <Switch
                label="分析字幕"
                checked={options.subtitlesEnabled}
                onChange={subtitlesEnabled => change({ subtitlesEnabled })}
              />
              {hint('subtitles', '分析字幕')}
            </span>
          </div>
        )}
        <footer className={`cx-stack ${styles.footer}`}>
          {mediaKind === 'video' && <p>提示词按 Seedance 2.0 生成</p>}
          {mediaKind === 'video' && !platformHost.capabilities.ffmpeg && (
            <p>网页版仅按均匀截帧分析，桌面版可获得完整反推。</p>
          )}
          {canResume && <p>将接着上次未完成的反推继续</p>}
          <Button onClick={start}>开始反推</Button>
        </footer>
      </div>
    </Popover>
  );
}
