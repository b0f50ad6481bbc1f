import { Check } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { NumberField } from '@/kit/number/NumberField';
import { fieldPropsOf } from '@/kit/number/useEditableValue';
import { Select } from '@/kit/overlays/Select';
import { useEditor } from '../../core/hooks/useEditor';
import { frameRateFromNumber, frameRateToNumber, sameFrameRate } from '../../model/frames';
import { EditorTabs } from '../../ui/EditorTabs';
import { SquarePlusIcon } from '../../ui/icons';
import { PanelView } from '../../ui/PanelView';
import { Section, SectionContent, SectionHeader } from '../../ui/Section';
import { AspectRatioIcon } from './AspectRatioIcon';
import { BackgroundsPanel } from './BackgroundsPanel';
import { canvasPresets, sameCanvasSize } from './canvasPresets';
import styles from './settings.module.css';
import { useCanvasSizeSettings } from './useCanvasSizeSettings';

const tabs = [
  { value: 'project-info', label: '项目信息' },
  { value: 'background', label: '背景' },
] as const;

const frameRates = [24, 25, 30, 50, 60, 120];

export function ProjectSettingsPanel() {
  const [tab, setTab] = useState<(typeof tabs)[number]['value']>('project-info');
  return (
    <PanelView
      title={<EditorTabs tabs={tabs} value={tab} onChange={setTab} />}
      contentClassName={styles.sections}
    >
      {tab === 'background' ? <BackgroundsPanel /> : <ProjectInfo />}
    </PanelView>
  );
}

function ProjectInfo() {
  const { project } = useEditor();
  const name = useEditor(editor => editor.project.getActive().metadata.name);
  const current = useEditor(editor => editor.project.getActive().settings.fps);
  const shownRate = Math.round(frameRateToNumber(current));
  // A cut takes on the rate of its fastest film, which may be any.
  const rates = [...new Set([...frameRates, shownRate])].sort((a, b) => a - b);

  function chooseRate(value: string) {
    const fps = frameRateFromNumber(Number(value));
    if (!sameFrameRate({ a: fps, b: current })) project.updateSettings({ settings: { fps } });
  }
  return (
    <>
      <Section className={styles.line}>
        <h3>名称</h3>
        <span title={name}>{name}</span>
      </Section>
      <Section className={styles.line}>
        <h3>帧率</h3>
        <Select
          aria-label="帧率"
          placeholder="选择帧率"
          className={styles.select}
          options={rates.map(rate => ({ value: String(rate), label: `${rate} 帧/秒` }))}
          value={String(shownRate)}
          onChange={chooseRate}
        />
      </Section>
      <Section collapsible sectionKey="settings:aspect-ratio">
        <SectionHeader>画面比例</SectionHeader>
        <SectionContent className={styles.options}>
          <CanvasSizeOptions />
        </SectionContent>
      </Section>
    </>
  );
}

function CanvasSizeOptions() {
  const size = useCanvasSizeSettings();
  const isCustom = size.canvasSizeMode === 'custom';
  return (
    <>
      {canvasPresets.map(preset => (
        <SettingsOptionRow
          key={preset.label}
          label={preset.label}
          previewIcon={<AspectRatioIcon ratio={preset.ratio} />}
          isSelected={!isCustom && sameCanvasSize(preset, size.currentCanvasSize)}
          onClick={() => size.selectPreset({ canvasSize: preset })}
        />
      ))}
      <SettingsOptionRow
        label="自定义"
        previewIcon={<SquarePlusIcon size={14} />}
        isSelected={isCustom}
        onClick={size.selectCustom}
      >
        <NumberField {...fieldPropsOf(size.widthDraft)} aria-label="画布宽度" icon="W" onScrub={undefined} />
        <NumberField {...fieldPropsOf(size.heightDraft)} aria-label="画布高度" icon="H" onScrub={undefined} />
      </SettingsOptionRow>
    </>
  );
}

interface SettingsOptionRowProps {
  label: string;
  previewIcon: ReactNode;
  isSelected: boolean;
  onClick(): void;
  /** Shown under the row while it is selected. */
  children?: ReactNode;
}

function SettingsOptionRow({ label, previewIcon, isSelected, onClick, children }: SettingsOptionRowProps) {
  return (
    <div className={styles.option} data-selected={isSelected || undefined}>
      <button type="button" aria-pressed={isSelected} onClick={onClick}>
        <span className={styles.icon}>{previewIcon}</span>
        <span className={styles.name}>{label}</span>
        {isSelected && <Check size={14} aria-hidden />}
      </button>
      {isSelected && children && <div className={styles.extra}>{children}</div>}
    </div>
  );
}
