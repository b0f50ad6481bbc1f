import { AtSign, File as FileIcon, Film, Image, Music, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { MediaThumb } from '@/canvas/view/mentions/thumbs';
import type { PendingFile } from './composeMessage';
import styles from './composer.module.css';
import { removeFile, removeMention } from './composerStore';
import type { ChatMention } from './mentions';

const fileIcons = { image: Image, video: Film, audio: Music, document: FileIcon };

interface AttachedProps {
  name: string;
  picture: ReactNode;
  /** The model gets its name and nothing else. */
  isByName: boolean;
  /** Missing for what comes with the canvas's selection. */
  onRemove?(): void;
}

function Attached({ name, picture, isByName, onRemove }: AttachedProps) {
  return (
    <li className={styles.chip} data-given={!onRemove} title={name}>
      <i>{picture}</i>
      <span>{name}</span>
      {isByName && <em title="当前模型收不到文件本身，只会收到它的名称">仅发送文件名</em>}
      {onRemove && (
        <button type="button" aria-label={`移除 ${name}`} onClick={onRemove}>
          <X size={12} />
        </button>
      )}
    </li>
  );
}

function FilePicture({ type, url }: PendingFile) {
  const Icon = fileIcons[type];
  return type === 'image' && url ? <img src={url} alt="" /> : <Icon size={14} />;
}

interface ComposerChipsProps {
  files: readonly PendingFile[];
  /** The user's, then those that come by themselves. */
  mentions: readonly ChatMention[];
  ownMentions: readonly ChatMention[];
  byName: ReadonlySet<string>;
  reading: number;
}

/** What goes with the next question. */
export function ComposerChips({ files, mentions, ownMentions, byName, reading }: ComposerChipsProps) {
  if (files.length + mentions.length + reading === 0) return null;
  const removal = (mention: ChatMention) =>
    ownMentions.includes(mention) ? () => removeMention(mention.id) : undefined;
  return (
    <ul className={styles.chips} aria-label="随消息发送">
      {files.map(file => (
        <Attached
          key={file.id}
          name={file.file.name}
          picture={<FilePicture {...file} />}
          isByName={byName.has(file.id)}
          onRemove={() => removeFile(file.id)}
        />
      ))}
      {reading > 0 && <li className={styles.chip}>正在读取 {reading} 个文件…</li>}
      {mentions.map(mention => (
        <Attached
          key={mention.id}
          name={mention.name}
          picture={
            mention.thumbnailUrl ? (
              <MediaThumb kind={mention.mediaKind} url={mention.thumbnailUrl} />
            ) : (
              <AtSign size={14} />
            )
          }
          isByName={byName.has(mention.id)}
          onRemove={removal(mention)}
        />
      ))}
    </ul>
  );
}
