/** Words before a contact: "微信号是", "QQ". */
export const contactLabel = '(?:QQ|微信|VX|WX|电话|手机)号?码?\\s*[:是]?\\s*';

export const phoneNumber = '1[3-9]\\d[ -]?\\d{4}[ -]?\\d{4}(?!\\d)';
