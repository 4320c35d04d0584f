import { expect, it } from 'vitest';
import { isolateLatin } from './isolateLatin';

it('keeps numbers and handles in one piece inside Arabic, and leaves tags, words and links alone', () => {
  const visible = (text: string) => isolateLatin(text).replace(/\u2066(.*?)\u2069/g, '[$1]');
  expect(visible('اتصل بـ +34 600 111 222 الآن')).toBe('اتصل بـ [+34 600 111 222] الآن');
  expect(visible('هل تريد إزالة @ana.ruiz؟')).toBe('هل تريد إزالة [@ana.ruiz]؟');
  expect(visible('يتصل بك Ana García')).toBe('يتصل بك [Ana García]');
  expect(visible("يتصل بك Zoe\u0308 O'Brien.")).toBe("يتصل بك [Zoe\u0308 O'Brien].");
  const link = 'انضم من هنا: https://meet.example/j/123456789?t=a-b';
  expect(visible(link)).toBe(link);
  expect(visible('في <brand>Tavio</brand> 3 رسائل')).toBe('في <brand>Tavio</brand> 3 رسائل');
});
