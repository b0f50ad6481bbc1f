import { Plus, X } from 'lucide-react';
import { toDisplayMediaUrl } from '@/storage/media/displayUrl';
import { useSmallPicture } from '@/storage/media/useSmallPicture';
import type { ReferenceQuota } from '../request/quota';
import styles from './composer.module.css';
import { preview } from './preview';

interface ReferenceStripProps {
  images: readonly string[];
  quota: ReferenceQuota;
  onAdd(anchor: Element): void;
  onRemove(index: number): void;
}

export function ReferenceStrip({ images, quota, onAdd, onRemove }: ReferenceStripProps) {
  const { maxImages, limit, remaining, overflow } = quota;
  return (
    <section className={`cx-stack ${styles.block}`}>
      <header>
        <span>参考图</span>
        <small data-over={overflow > 0 || undefined}>
          {overflow > 0
            ? `超出 ${overflow} 张，请删除后再生成`
            : `还可添加 ${remaining} 张（当前模型最多 ${maxImages} 张图）`}
        </small>
      </header>
      <div className={`cx-wrap ${styles.references}`}>
        {images.map((image, index) => (
          <figure key={`${image} ${index}`} data-over={index >= limit || undefined}>
            <button
              type="button"
              aria-label={`预览参考图 ${index + 1}`}
              title={`点击放大预览；在下方输入「@」可引用「参考图${index + 1}」`}
              onClick={() => preview(image)}
            >
              <Thumbnail image={image} name={`参考图 ${index + 1}`} />
              <span aria-hidden>{index + 1}</span>
            </button>
            <button
              type="button"
              className={styles.remove}
              aria-label={`移除参考图 ${index + 1}`}
              onClick={() => onRemove(index)}
            >
              <X size={10} />
            </button>
          </figure>
        ))}
        <button
          type="button"
          className={styles.add}
          aria-label="添加参考图"
          onClick={({ currentTarget }) => onAdd(currentTarget)}
        >
          <Plus size={16} />
        </button>
      </div>
    </section>
  );
}

function Thumbnail({ image, name }: { image: string; name: string }) {
  return <img src={useSmallPicture(image) ?? toDisplayMediaUrl(image)} alt={name} draggable={false} />;
}
