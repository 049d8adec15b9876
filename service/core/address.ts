/** The local service answers as this address, and as the same one without "www."; no such domain exists. */
export const serviceAddress = 'https://www.tavlo.test';
