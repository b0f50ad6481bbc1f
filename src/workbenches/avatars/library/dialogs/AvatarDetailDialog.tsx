import { Play, Shirt, Trash2 } from 'lucide-react';
import { useRef, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { TextField } from '@/kit/controls/TextField';
import { isComposingKey } from '@/kit/keys';
import { Modal } from '@/kit/overlays/Modal';
import { MediaTile } from '@/library/pane/MediaTile';
import { AvatarVoicePicker } from '../../clips/AvatarVoicePicker';
import { findAvatarDriver } from '../../drivers';
import { maxNameLength } from '../../names';
import type { AvatarRecord } from '../../records';
import { useThisAvatar } from '../cards/AvatarCard';
import styles from './dialogs.module.css';

interface AvatarDetailDialogProps {
  avatar: AvatarRecord;
  /** Answers whether the name could be kept. */
  onRename(name: string): Promise<boolean>;
  onDelete(): void;
  /** Makes another one with this voice; absent for one whose material isn't known any more. */
  onRegenerateWithVoice?(voiceId: string): void;
  onUse?(): void;
  useLabel?: string;
  onRestyle?(): void;
  onClose(): void;
}

function Clip({ avatar: { videoUrl, imageUrl } }: { avatar: AvatarRecord }) {
  const player = useRef<HTMLVideoElement>(null);
  const [isPlaying, setPlaying] = useState(false);
  if (!videoUrl) {
    return (
      <>
        <span className={styles.portrait}>
          <MediaTile isPublic type="image" url={imageUrl} />
        </span>
        <small>该数字人由照片创建，暂无样片视频。</small>
      </>
    );
  }
  return (
    <span className={styles.player}>
      {/* biome-ignore lint/a11y/useMediaCaption: it has no captions */}
      <video
        key={videoUrl}
        ref={player}
        src={videoUrl}
        poster={imageUrl}
        controls
        playsInline
        onPlay={() => setPlaying(true)}
        onPause={() => setPlaying(false)}
        onEnded={() => setPlaying(false)}
      />
      {!isPlaying && (
        <button
          type="button"
          aria-label="播放样片"
          onClick={() => void player.current?.play().catch(() => {})}
        >
          <Play aria-hidden />
        </button>
      )}
    </span>
  );
}

/** A digital human with its clip. Its voice is never changed: another one makes another digital human. */
export function AvatarDetailDialog(props: AvatarDetailDialogProps) {
  const { avatar, onRename, onDelete, onRegenerateWithVoice, onUse, onRestyle, onClose } = props;
  const [name, setName] = useState(avatar.name);
  const [voiceId, setVoiceId] = useState(avatar.voiceId);
  const driver = findAvatarDriver(avatar.driver);

  async function commitName() {
    const next = name.trim();
    if (next === avatar.name) return setName(next);
    if (!next || !(await onRename(next))) setName(avatar.name);
  }
  return (
    <Modal
      open
      sub
      title="数字人详情"
      width={760}
      classNames={{ body: styles.detail }}
      onClose={onClose}
      footer={
        <Button variant="ghost" iconLeft={<Trash2 />} onClick={onDelete}>
          删除
        </Button>
      }
    >
      <div className={styles.stack}>
        <Clip avatar={avatar} />
        <div className="cx-wrap">
          {onUse && <Button onClick={onUse}>{props.useLabel ?? useThisAvatar}</Button>}
          {onRestyle && (
            <Button variant="secondary" iconLeft={<Shirt />} onClick={onRestyle}>
              换造型
            </Button>
          )}
        </div>
      </div>
      <div className={styles.stack}>
        <span className={styles.label}>名字</span>
        <TextField
          aria-label="数字人名字"
          maxLength={maxNameLength}
          value={name}
          onChange={setName}
          onBlur={() => void commitName()}
          onKeyDown={event => {
            if (!isComposingKey(event) && event.key === 'Enter') event.currentTarget.blur();
          }}
        />
        <span className={styles.label}>音色</span>
        <AvatarVoicePicker ariaLabel="音色" value={voiceId} onChange={setVoiceId} />
        {voiceId !== avatar.voiceId && (
          <>
            <small>
              {onRegenerateWithVoice
                ? '样片是用原音色生成的。换音色需要重新生成一个数字人，原数字人保持不变。'
                : '该数字人缺少原始素材，无法用新音色重新生成。'}
            </small>
            <div className="cx-wrap">
              {onRegenerateWithVoice && (
                <Button onClick={() => onRegenerateWithVoice(voiceId)}>用新音色重新生成</Button>
              )}
              <Button variant="ghost" onClick={() => setVoiceId(avatar.voiceId)}>
                恢复原音色
              </Button>
            </div>
          </>
        )}
        {driver && (
          <>
            <span className={styles.label}>数字人驱动</span>
            <span>{driver.label}</span>
          </>
        )}
        {avatar.motion && (
          <>
            <span className={styles.label}>动作描述</span>
            <span>{avatar.motion}</span>
          </>
        )}
      </div>
    </Modal>
  );
}
