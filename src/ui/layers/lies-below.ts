/** Whether another layer covers the element's page or screen, so that nobody can tap or read it. */
export const liesBelow = (element: Element): boolean => element.closest('[inert], [data-below]') !== null;
