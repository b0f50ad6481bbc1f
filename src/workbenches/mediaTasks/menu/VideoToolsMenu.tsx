import { useState } from 'react';
import type { ToolbarMenuProps } from '@/canvas/nodes/registry/records';
import { MenuList } from '@/kit/overlays/MenuList';
import { Popover } from '@/kit/overlays/Popover';
import { canEditMedia } from '@/storage/media/hostJobs';
import { openDepthVideo } from '../../depthVideo/depthVideoJobs';
import { FrameRateCard, SeparationCard, UpscaleCard } from './cards';
import styles from './menu.module.css';

const cards = {
  upscale: { label: '视频超分', Card: UpscaleCard },
  frameRate: { label: '帧率增强', Card: FrameRateCard },
  separation: { label: 'AI 人声分离', Card: SeparationCard },
};

type CardName = keyof typeof cards;

const names = Object.keys(cards) as CardName[];

/** The menu of a film's tools: the paid ones with settings and price, and the free one on this machine. */
export function VideoToolsMenu({ node, anchor, takesFocus, onClose, holdOpen }: ToolbarMenuProps) {
  const [open, setOpen] = useState<CardName>();
  const videoUrl = node.data.video ?? '';

  function toggle(name: CardName) {
    const next = open === name ? undefined : name;
    setOpen(next);
    // An open card holds the menu open, since the pointer may leave both on its way to the card's button.
    holdOpen(next !== undefined);
  }

  const tasks = names.map(name => ({
    key: name,
    label: cards[name].label,
    hint: '任务卡',
    keepOpen: true,
    selected: open === name,
    onSelect: () => toggle(name),
  }));
  const depth = {
    key: 'depth',
    label: '黑白深度视频',
    hint: '免费',
    onSelect: () => openDepthVideo(node.id),
  };
  const Card = open && cards[open].Card;
  return (
    <Popover open anchorEl={anchor} className={styles.menu} onClose={onClose}>
      <MenuList
        aria-label="视频工具"
        items={canEditMedia('transcodeVideo') ? [...tasks, depth] : tasks}
        autoFocusFirst={takesFocus}
        onRequestCloseAll={onClose}
      />
      {Card && (
        <Card key={open} nodeId={node.id} videoUrl={videoUrl} takesFocus={takesFocus} onClose={onClose} />
      )}
    </Popover>
  );
}
