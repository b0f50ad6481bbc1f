import { ArrowRight, Clapperboard, ImageUp } from 'lucide-react';
import { Modal } from '@/kit/overlays/Modal';
import styles from './dialogs.module.css';

/** From what a digital human can be made. */
const avatarKinds = [
  {
    id: 'photo',
    title: '一张照片',
    description: '上传人像图，或写一句话生成人像，再给它起名、选声音',
    tag: '最快',
    Icon: ImageUp,
  },
  {
    id: 'video',
    title: '一段视频',
    description: '用真人出镜的视频对口型，动作和神态更自然',
    tag: '更自然',
    Icon: Clapperboard,
  },
] as const;

export type AvatarKind = (typeof avatarKinds)[number]['id'];

export const AvatarKindPicker = ({
  onPick,
  onClose,
}: {
  onPick(kind: AvatarKind): void;
  onClose(): void;
}) => (
  <Modal open sub title="选择创建方式" width={560} classNames={{ body: styles.kinds }} onClose={onClose}>
    {avatarKinds.map(({ id, title, description, tag, Icon }) => (
      <button key={id} type="button" className={styles.kind} onClick={() => onPick(id)}>
        <Icon size={24} aria-hidden />
        <small>{tag}</small>
        <strong>
          {title}
          <ArrowRight size={14} aria-hidden />
        </strong>
        <span>{description}</span>
      </button>
    ))}
  </Modal>
);
