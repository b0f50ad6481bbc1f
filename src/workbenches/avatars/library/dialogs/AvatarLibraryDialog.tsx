import { MessageSquarePlus, Plus, Search, UserRound } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { SegmentedControl, type SegmentedOption } from '@/kit/controls/SegmentedControl';
import { TextField } from '@/kit/controls/TextField';
import { CardGrid } from '@/kit/lists/CardGrid';
import { Modal } from '@/kit/overlays/Modal';
import { EmptyState } from '@/kit/status/EmptyState';
import { avatarNameKey } from '../../names';
import type { AvatarRecord, PendingClip } from '../../records';
import { canRestyle } from '../../restyling';
import { AvatarCard } from '../cards/AvatarCard';
import { PendingClipCard } from '../cards/PendingClipCard';
import styles from './dialogs.module.css';

export interface AvatarActions {
  onOpenDetail(avatar: AvatarRecord): void;
  onRename(avatar: AvatarRecord, name: string): void;
  onDelete(avatar: AvatarRecord): void;
  onImport?(avatar: AvatarRecord): void;
  onUse?(avatar: AvatarRecord): void;
  onRestyle?(avatar: AvatarRecord): void;
  onSaveToLibrary?(avatar: AvatarRecord): void;
  onDownload?(avatar: AvatarRecord): void;
}

interface AvatarLibraryDialogProps extends AvatarActions {
  /** The newest first. */
  avatars: readonly AvatarRecord[];
  loading?: boolean;
  /** The library can't be read: nobody says that it is empty. */
  unavailable?: boolean;
  emptySubtitle?: string;
  createHint?: string;
  selectedId?: string;
  useLabel?: string;
  onCreate(): void;
  onClose(): void;
  /** When given, the user can ask for a digital human that isn't there. */
  onRequest?(): void;
  pending?: readonly PendingClip[];
  onOpenPending?(job: PendingClip): void;
  onDismissPending?(job: PendingClip): void;
  onRetryPending?(job: PendingClip): void;
  tabs?: readonly SegmentedOption[];
  tab?: string;
  onTabChange?(tab: string): void;
  /** The content of another tab than "avatars". */
  body?: ReactNode;
}

type Entry =
  | { kind: 'create'; id: string }
  | { kind: 'pending'; id: string; job: PendingClip }
  | { kind: 'avatar'; id: string; avatar: AvatarRecord };

/** The user's digital humans, to look at, to use and to make more of. */
export function AvatarLibraryDialog(props: AvatarLibraryDialogProps) {
  const { tabs, tab = 'avatars', onTabChange, body, onClose, onRequest, unavailable = false } = props;
  const [typed, setTyped] = useState('');
  const isOnAvatars = tab === 'avatars';
  return (
    <Modal
      open
      title="数字人库"
      width={1080}
      height={720}
      onClose={onClose}
      classNames={{ body: styles.library }}
      footer={
        isOnAvatars &&
        onRequest && (
          <div className={`cx-row cx-apart cx-grow cx-note ${styles.request}`}>
            <span>找不到想要的数字人？告诉我们你想要什么</span>
            <Button variant="secondary" size="sm" iconLeft={<MessageSquarePlus />} onClick={onRequest}>
              提需求
            </Button>
          </div>
        )
      }
    >
      <div className={styles.bar}>
        {tabs && (
          <SegmentedControl
            size="sm"
            aria-label="数字人库的内容"
            value={tab}
            options={tabs}
            onChange={value => onTabChange?.(value)}
          />
        )}
        {isOnAvatars && !unavailable && (
          <TextField
            className={styles.search}
            prefix={<Search size={14} aria-hidden />}
            placeholder="搜数字人名"
            aria-label="搜索数字人"
            value={typed}
            onChange={setTyped}
          />
        )}
      </div>
      {isOnAvatars ? <Avatars {...props} typed={typed} /> : body}
    </Modal>
  );
}

function Avatars({ typed, ...props }: AvatarLibraryDialogProps & { typed: string }) {
  const { avatars, loading, unavailable, pending = [], onCreate } = props;
  if (loading) {
    return (
      <div aria-busy="true" className={styles.skeletons}>
        {[0, 1, 2, 3].map(index => (
          <span key={index} />
        ))}
      </div>
    );
  }
  if (unavailable) {
    return (
      <EmptyState
        className={styles.middle}
        icon={<UserRound size={28} />}
        title="本机存储不可用"
        hint="暂时无法打开数字人库，已有的数字人都已保留。请检查磁盘空间，或重启 Tavrel 后重试。"
      />
    );
  }
  if (avatars.length === 0 && pending.length === 0) {
    return (
      <EmptyState
        className={styles.middle}
        icon={<UserRound size={28} />}
        title="还没有数字人"
        hint={props.emptySubtitle ?? '传一张人像图，存成数字人后就能反复用它读文案'}
        actions={
          <Button iconLeft={<Plus />} onClick={onCreate}>
            创建数字人
          </Button>
        }
      />
    );
  }

  const query = avatarNameKey(typed);
  const found = query ? avatars.filter(({ name }) => avatarNameKey(name).includes(query)) : avatars;
  if (query && found.length === 0) {
    return <p className={styles.middle}>{`没有叫「${typed.trim()}」的数字人`}</p>;
  }
  const entries: Entry[] = [
    ...(query ? [] : [{ kind: 'create', id: 'create' } as const]),
    ...(query ? [] : pending.map(job => ({ kind: 'pending', id: job.id, job }) as const)),
    ...found.map(avatar => ({ kind: 'avatar', id: avatar.id, avatar }) as const),
  ];
  return (
    <CardGrid
      className={styles.cards}
      items={entries}
      keyOf={({ id }) => id}
      leastWidth={184}
      heightOf={width => (width * 4) / 3 + 84}
      renderCard={entry => <EntryCard {...props} entry={entry} />}
    />
  );
}

function EntryCard({ entry, ...props }: AvatarLibraryDialogProps & { entry: Entry }) {
  if (entry.kind === 'create') {
    return (
      <button type="button" className={styles.create} onClick={props.onCreate}>
        <Plus size={24} aria-hidden />
        <strong>创建数字人</strong>
        <small>{props.createHint ?? '传一张人像图'}</small>
      </button>
    );
  }
  if (entry.kind === 'pending') {
    const { job } = entry;
    return (
      <PendingClipCard
        job={job}
        onOpen={() => props.onOpenPending?.(job)}
        onDismiss={() => props.onDismissPending?.(job)}
        onRetry={() => props.onRetryPending?.(job)}
      />
    );
  }
  const { avatar } = entry;
  const bind = (action: ((avatar: AvatarRecord) => void) | undefined) => action && (() => action(avatar));
  return (
    <AvatarCard
      avatar={avatar}
      selected={avatar.id === props.selectedId}
      useLabel={props.useLabel}
      onOpenDetail={() => props.onOpenDetail(avatar)}
      onRename={name => props.onRename(avatar, name)}
      onDelete={() => props.onDelete(avatar)}
      onImport={bind(props.onImport)}
      onUse={bind(props.onUse)}
      onRestyle={canRestyle(avatar) ? bind(props.onRestyle) : undefined}
      onSaveToLibrary={bind(props.onSaveToLibrary)}
      onDownload={bind(props.onDownload)}
    />
  );
}
