import type { AccountOverview } from '../bridge/accountApi';

type Fields = Record<string, unknown>;

const numberIn = (fields: Fields, name: string) => (typeof fields[name] === 'number' ? fields[name] : 0);
const textIn = (fields: Fields, name: string) => (typeof fields[name] === 'string' ? fields[name] : '');

/** What the site knows of an account. A part that it didn't answer stays out; a field of another type is empty. */
export function readOverview(self?: Fields, bindings?: Fields): AccountOverview {
  return {
    ...(self && {
      self: {
        id: numberIn(self, 'id'),
        username: textIn(self, 'username'),
        quota: numberIn(self, 'quota'),
        used_quota: numberIn(self, 'used_quota'),
        phone: textIn(self, 'phone'),
        email: textIn(self, 'email'),
        wechat_id: textIn(self, 'wechat_id'),
      },
    }),
    ...(bindings && {
      extra: {
        invitee_count: numberIn(bindings, 'invitee_count'),
        created_time: numberIn(bindings, 'created_time'),
      },
    }),
  };
}
