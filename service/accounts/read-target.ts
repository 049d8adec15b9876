/*
 * Reads a phone number or an e-mail address from the body of a request, and throws if it can't be
 * used, so that callers go on with a parsed target. The dial codes offered to the app are the same
 * list that a number is checked against.
 */
import { badRequest, type Json } from '../core/area.ts';
import { textOf, trimmed } from '../core/values.ts';
import { readEmail, readPhone } from './account-book.ts';
import type { Target } from './codes.ts';

export const dialCodes = [
  { dial: '86', label: '中国大陆' },
  { dial: '852', label: '中国香港' },
  { dial: '853', label: '中国澳门' },
  { dial: '886', label: '中国台湾' },
  { dial: '81', label: '日本' },
  { dial: '82', label: '韩国' },
  { dial: '65', label: '新加坡' },
  { dial: '60', label: '马来西亚' },
  { dial: '1', label: '美国 / 加拿大' },
  { dial: '44', label: '英国' },
  { dial: '61', label: '澳大利亚' },
];

/** The phone number or e-mail address of a form. */
export function readTarget(kind: 'phone' | 'email', body: Json): Target {
  if (kind === 'email') {
    const email = readEmail(trimmed(body.email));
    if (!email) throw badRequest('邮箱格式不正确。', 'email_invalid');
    return { email };
  }
  const phone = readPhone(textOf(body.dial_code), trimmed(body.phone));
  // The dial code must be in the list above: 49 is refused even if readPhone accepts the number.
  if (!phone || !dialCodes.some(({ dial }) => dial === phone.dial)) {
    throw badRequest('手机号格式不正确。', 'phone_invalid');
  }
  return { phone };
}
