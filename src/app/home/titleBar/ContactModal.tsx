import { Copy } from 'lucide-react';
import { useLoader } from '@/account/useLoader';
import { Button } from '@/kit/controls/Button';
import { copyWithToast } from '@/kit/dialogs/copyWithToast';
import { closesAtScrim, GlobalModal } from '@/kit/dialogs/GlobalModal';
import { EmptyState } from '@/kit/status/EmptyState';
import styles from './contact.module.css';
import { type ContactMethod, contactId, fetchContactConfig } from './contactConfig';

interface ContactModalProps {
  open: boolean;
  onClose: () => void;
}

/** How to reach the people behind the studio. Every opening mounts it anew. */
export function ContactModal({ open, onClose }: ContactModalProps) {
  const { data: loaded, loading, error } = useLoader(fetchContactConfig);
  const methods = loaded?.methods.slice(0, 2) ?? [];
  return (
    <GlobalModal
      open={open}
      onClose={onClose}
      title={loaded?.title || '官方群'}
      width={methods.length === 2 ? 500 : 360}
      scrimClosable={closesAtScrim.contactModal}
      footer={<Button onClick={onClose}>知道了</Button>}
    >
      {loading && <p className={styles.note}>加载中…</p>}
      {error !== undefined && <EmptyState size="sm" title="联系方式加载失败" hint="请检查网络后重新打开" />}
      {loaded && (
        <>
          <div className={styles.methods}>
            {methods.map(method => (
              <ContactMethodColumn key={method.label} method={method} description={loaded.description} />
            ))}
          </div>
          <p className={styles.note}>💡 打开微信扫一扫，或复制微信号添加好友</p>
        </>
      )}
    </GlobalModal>
  );
}

function ContactMethodColumn({ method, description }: { method: ContactMethod; description: string }) {
  const id = contactId(method.value);
  return (
    <section className={styles.method}>
      {method.qrCodeUrl ? (
        <img className={styles.code} src={method.qrCodeUrl} alt={method.label || '二维码'} />
      ) : (
        <span className={styles.code}>二维码暂时无法显示</span>
      )}
      <p>{method.description || description}</p>
      {id && (
        <button
          type="button"
          className={styles.id}
          title="复制微信号"
          onClick={() => copyWithToast(id, `已复制微信号 ${id}`)}
        >
          {id}
          <Copy size={12} aria-hidden />
        </button>
      )}
    </section>
  );
}
