/**
 * Lets the main window's own requests to the server carry the credential. Every other request to it loses whatever
 * authorisation it had. Documents never carry one, and without a `token` nothing does.
 */
export default async function setCredential({ host, token }) {
  const { declarativeNetRequest: rules, tabs } = globalThis.chrome;
  const [main] = await tabs.query({ windowType: 'app' });
  const types = Object.values(rules.ResourceType);
  const documents = [rules.ResourceType.MAIN_FRAME, rules.ResourceType.SUB_FRAME];

  const rule = (priority, operation, condition) =>
    ['http', 'ws'].map((scheme) => ({
      priority,
      action: { type: 'modifyHeaders', requestHeaders: [{ header: 'authorization', ...operation }] },
      condition: { urlFilter: `|${scheme}://${host}/`, resourceTypes: types, ...condition },
    }));
  const added = token
    ? [
        ...rule(1, { operation: 'remove' }),
        ...rule(
          2,
          { operation: 'set', value: `Bearer ${token}` },
          {
            tabIds: [main.id],
            initiatorDomains: [new URL(`http://${host}`).hostname],
            resourceTypes: types.filter((type) => !documents.includes(type)),
          },
        ),
      ]
    : [];
  const old = await rules.getSessionRules();
  await rules.updateSessionRules({
    removeRuleIds: old.map(({ id }) => id),
    addRules: added.map((rule, index) => ({ id: index + 1, ...rule })),
  });
}
