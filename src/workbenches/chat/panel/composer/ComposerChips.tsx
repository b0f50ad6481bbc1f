import { AtSign, File as FileIcon, Film, Image, Music, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { MediaThumb } from '@/canvas/view/mentions/thumbs';
import { useChatModel } from '../../conversation/chatModel';
import { useChatController } from '../../conversation/chatStore';
import type { PendingFile } from './composeMessage';
import styles from './composer.module.css';
import { removeFile, removeMention, useComposer } from './composerStore';
import type { ChatMention } from './mentions';
import { planSending } from './send';

const fileIcons = { image: Image, video: Film, audio: Music, document: FileIcon };

const partsOfFile = { whole: false, beginning: '前 5 万字', name: '文件名' } as const;

interface AttachedProps {
  name: string;
  picture: ReactNode;
  /** Says what the model gets instead of the file; false when the file itself is sent. */
  onlySent: string | false;
  /** Removes the chip. Missing for mentions that follow the canvas's selection. */
  onRemove?(): void;
}

function Attached({ name, picture, onlySent, onRemove }: AttachedProps) {
  return (
    <li className={styles.chip} data-given={!onRemove} title={name}>
      <i>{picture}</i>
      <span>{name}</span>
      {onlySent && <em title={`模型只会收到它的${onlySent}`}>仅发送{onlySent}</em>}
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

/** The files and mentions of the next question. */
export function ComposerChips({ mentions }: { mentions: readonly ChatMention[] }) {
  const { files, mentions: ownMentions, reading } = useComposer();
  const thread = useChatController(({ currentMessages }) => currentMessages);
  const { travel, leftOut } = planSending(files, mentions, useChatModel().currentModel, thread);
  if (files.length + mentions.length + reading + leftOut.length === 0) return null;
  const removal = (mention: ChatMention) =>
    ownMentions.includes(mention) ? () => removeMention(mention.id) : undefined;
  return (
    <ul className={styles.chips} aria-label="随消息发送">
      {files.map(file => (
        <Attached
          key={file.id}
          name={file.file.name}
          picture={<FilePicture {...file} />}
          onlySent={partsOfFile[travel.get(file.id) ?? 'whole']}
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
          onlySent={travel.get(mention.id) === 'name' && (mention.textSnapshot ? '名称和提示词' : '名称')}
          onRemove={removal(mention)}
        />
      ))}
      {leftOut.length > 0 && (
        <li className={styles.leftOut}>
          前面的{leftOut.map(name => `「${name}」`).join('')}这次只发送文件名
        </li>
      )}
    </ul>
  );
}
