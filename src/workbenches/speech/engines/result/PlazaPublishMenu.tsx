/*
 * A button that opens a menu for publishing one sound. The clicked button element is kept as the
 * anchor, and its presence is also what says that the menu is open. The menu looks up the history
 * entry by the sound's address, and a chosen kind goes out as a `tts-plaza-publish` window event,
 * so the publishing itself is left to its listeners.
 */
import { ChevronDown, Store } from 'lucide-react';
import { useState } from 'react';
import { sendWindowEvent } from '@/common/windowEvents';
import { Button } from '@/kit/controls/Button';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import { useCanPublish, usePublishItems } from '../../publishing/usePublishItems';
import { useTtsHistory } from '../../stores/ttsHistory';
import '../../events';

/** Offers the shown speech on the plaza. */
export function PlazaPublishMenu({ audioUrl }: { audioUrl: string }) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  if (!useCanPublish()) return null;
  return (
    <>
      <Button
        variant="ghost"
        size="sm"
        iconLeft={<Store />}
        aria-haspopup="menu"
        aria-expanded={anchor !== null}
        onClick={({ currentTarget }) => setAnchor(anchor ? null : currentTarget)}
      >
        创作广场
        <ChevronDown size={14} aria-hidden />
      </Button>
      {anchor && <PublishMenu audioUrl={audioUrl} anchor={anchor} onClose={() => setAnchor(null)} />}
    </>
  );
}

const notFound = { key: 'none', label: '未找到生成记录，请从「历史」中发布', disabled: true };

function PublishMenu({
  audioUrl,
  anchor,
  onClose,
}: {
  audioUrl: string;
  anchor: HTMLElement;
  onClose(): void;
}) {
  const entry = useTtsHistory().find(one => one.audioUrl === audioUrl);
  // Called even without an entry, since a hook must run on every render. In that case its items
  // are passed over for the single disabled `notFound` row.
  const items = usePublishItems(entry, kind => sendWindowEvent('tts-plaza-publish', { kind, audioUrl }));
  return (
    <DropdownMenu
      open
      anchorEl={anchor}
      aria-label="创作广场"
      items={entry ? items : [notFound]}
      onClose={onClose}
    />
  );
}
