/** The local service answers as this address, and as the same one without "www.". */
export const serviceAddress = 'https://www.tavlo.test';
