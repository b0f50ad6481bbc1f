import { RadioGroup } from '@/kit/controls/RadioGroup';
import { Switch } from '@/kit/controls/Switch';
import type { WorkbenchBridge } from '../../bridge/bridgeClient';
import { type ExportQuality, isAudioOnlyFormat } from '../../model/exports';
import { ScrollArea } from '../../ui/ScrollArea';
import { Section, SectionContent, SectionHeader } from '../../ui/Section';
import { CoverSection } from '../cover/CoverSection';
import type { ExportCover } from '../cover/useExportCover';
import { useExportDialogStore } from '../exportDialogStore';
import styles from './exportDialog.module.css';
import type { ExportChoices, FormatChoice } from './useExportChoices';

const formats: { value: FormatChoice; label: string }[] = [
  { value: 'mp4', label: 'MP4（H.264）- 兼容性更好' },
  { value: 'webm', label: 'WebM（VP9）- 文件更小' },
  { value: 'mp3', label: 'MP3（仅音频）- 导出配音 / 配乐' },
  { value: 'jianying', label: '剪映草稿 - 在剪映里继续剪' },
];

const qualities: { value: ExportQuality; label: string }[] = [
  { value: 'low', label: '低 - 文件最小' },
  { value: 'medium', label: '中 - 平衡' },
  { value: 'high', label: '高 - 推荐' },
  { value: 'very_high', label: '最高 - 文件最大' },
];

interface ExportSectionsProps {
  bridge?: WorkbenchBridge;
  choices: ExportChoices;
  cover: ExportCover;
}

export function ExportSections({ bridge, choices, cover }: ExportSectionsProps) {
  // The system's save dialog doesn't block the page, and was asked for this format.
  const isFormatFixed = useExportDialogStore(({ busy, stage }) => busy || stage === 'picking');
  const { format, isJianying } = choices;
  const isFilm = !isJianying && !isAudioOnlyFormat({ format });
  return (
    <ScrollArea className={styles.sections}>
      {!isJianying && <DestinationSection {...choices} />}
      <Section collapsible>
        <SectionHeader>格式</SectionHeader>
        <SectionContent>
          <RadioGroup
            aria-label="格式"
            options={formats}
            value={isJianying ? 'jianying' : format}
            disabled={isFormatFixed}
            onChange={choices.chooseFormat}
          />
        </SectionContent>
      </Section>
      {isFilm && <CoverSection cover={cover} bridge={bridge} />}
      {!isJianying && (
        <Section collapsible defaultOpen={false}>
          <SectionHeader>质量</SectionHeader>
          <SectionContent>
            <RadioGroup
              aria-label="质量"
              options={qualities}
              value={choices.quality}
              onChange={choices.setQuality}
            />
          </SectionContent>
        </Section>
      )}
      {isFilm && (
        <Section collapsible defaultOpen={false}>
          <SectionHeader>音频</SectionHeader>
          <SectionContent className={styles.stack}>
            <Switch
              label="导出时包含音频"
              checked={choices.includeAudio}
              onChange={choices.setIncludeAudio}
            />
          </SectionContent>
        </Section>
      )}
    </ScrollArea>
  );
}

function DestinationSection({ format, destinations, changeDestinations }: ExportChoices) {
  return (
    <Section>
      <SectionHeader>导出到</SectionHeader>
      <SectionContent className={styles.stack}>
        <div className={styles.noted}>
          <Switch
            label="当前画布"
            checked={destinations.canvas}
            onChange={canvas => changeDestinations({ canvas })}
          />
          <p className="cx-note">
            {isAudioOnlyFormat({ format })
              ? '音频会作为音频节点落到画布上，同时进入资产库'
              : '成片会作为视频节点落到画布上，同时进入资产库'}
          </p>
        </div>
        <div className={styles.noted}>
          <Switch
            label="本机"
            checked={destinations.device}
            onChange={device => changeDestinations({ device })}
          />
          <p className="cx-note">点「导出」后先选保存位置</p>
        </div>
      </SectionContent>
    </Section>
  );
}
