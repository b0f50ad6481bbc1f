/*
 * Shows the cover settings: a switch, the choice of source, the picker for that source and a note
 * on what will happen. It holds no state of its own. The values and setters come from `cover`, so
 * the source and the picture outlast the pickers, which are only mounted while the cover is on.
 * The frame picker serves one source, and the image picker serves the other two.
 */
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { Switch } from '@/kit/controls/Switch';
import type { WorkbenchBridge } from '../../bridge/bridgeClient';
import { useEditor } from '../../core/hooks/useEditor';
import { Section, SectionContent, SectionHeader } from '../../ui/Section';
import shared from '../dialog/exportDialog.module.css';
import { CoverFramePicker } from './CoverFramePicker';
import { CoverImagePicker } from './CoverImagePicker';
import type { ExportCover, ExportCoverSource } from './useExportCover';

const sources: { value: ExportCoverSource; label: string }[] = [
  { value: 'frame', label: '视频帧' },
  { value: 'local', label: '本地图片' },
  { value: 'canvas', label: '画布图片' },
];

function noteFor({ isEnabled, source }: ExportCover): string {
  // Checked first, because a source stays selected while the cover is off.
  if (!isEnabled) return '封面会替换成片的第一帧，时长不变。';
  return source === 'frame'
    ? '在胶片条上按住拖动选帧，左侧预览同步显示；封面帧会替换成片的第一帧，时长不变。'
    : '图片铺满画面、居中裁切后替换成片的第一帧，时长不变。';
}

export function CoverSection({ cover, bridge }: { cover: ExportCover; bridge?: WorkbenchBridge }) {
  // Read from the timeline as it is now, so the strip follows edits made while the dialog is open.
  const duration = useEditor(({ timeline }) => timeline.getFilmDuration());
  const { isEnabled, source } = cover;

  function enable(isOn: boolean) {
    cover.setIsEnabled(isOn);
    // The playhead may have moved since the cover time was last set, so switching on starts from
    // the frame now shown. Switching off leaves the time, source and picture as they are.
    if (isOn) cover.setCoverToPlayhead();
  }

  return (
    <Section collapsible defaultOpen={false}>
      <SectionHeader>封面</SectionHeader>
      <SectionContent className={shared.stack}>
        <Switch label="设置封面" checked={isEnabled} onChange={enable} />
        {isEnabled && (
          <>
            <div>
              <SegmentedControl
                aria-label="封面来源"
                size="sm"
                options={sources}
                value={source}
                onChange={cover.setSource}
              />
            </div>
            {source === 'frame' ? (
              <CoverFramePicker
                coverTime={cover.coverTime}
                duration={duration}
                fps={cover.fps}
                onChange={cover.setCoverTime}
                onUseCurrentFrame={cover.setCoverToPlayhead}
              />
            ) : (
              <CoverImagePicker from={source} image={cover.image} bridge={bridge} onChange={cover.setImage} />
            )}
          </>
        )}
        <p className="cx-note">{noteFor(cover)}</p>
      </SectionContent>
    </Section>
  );
}
