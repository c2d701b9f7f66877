/**
 * Supplies two objects as sample JSON, with nested objects, lists of strings, lists of objects,
 * numbers and booleans. The first goes deepest at user.metadata.preferences.notifications, four
 * keys down; the second has the shape of a paged search answer. Times are strings, not Date
 * objects, so JSON.stringify leaves them as they are.
 */
export const sampleJsonData = {
  user: {
    id: 'usr_7f3a',
    name: 'Ada Lovelace',
    email: 'ada@example.com',
    role: 'admin',
    permissions: ['read', 'write', 'delete', 'manage_users'],
    metadata: {
      created_at: '2024-03-12T09:30:00Z',
      last_login: '2026-02-27T16:45:12Z',
      login_count: 342,
      preferences: {
        theme: 'dark',
        language: 'en',
        notifications: { email: true, push: false, slack: true },
      },
    },
  },
  organization: {
    id: 'org_19c2',
    name: 'Analytical Engines',
    plan: 'enterprise',
    members_count: 47,
    features: ['sso', 'audit_logs', 'custom_roles', 'api_access'],
    billing: {
      plan: 'enterprise',
      status: 'active',
      next_invoice: '2026-03-01',
      amount: 4999,
      currency: 'USD',
    },
  },
  api_keys: [
    { id: 'key_1', name: 'Production', prefix: 'pk_live_4f…', created: '2025-01-15' },
    { id: 'key_2', name: 'Staging', prefix: 'pk_test_a1…', created: '2025-02-20' },
    { id: 'key_3', name: 'Development', prefix: 'pk_dev_9c…', created: '2025-03-10' },
  ],
}

/**
 * The numbers agree with each other: three results match total 3, and at 10 per page they fill 1
 * page. Change them together.
 */
export const sampleNestedJsonData = {
  status: 'success',
  data: {
    results: [
      { id: 1, title: 'First Result', score: 0.95, tags: ['important', 'reviewed'] },
      { id: 2, title: 'Second Result', score: 0.87, tags: ['pending'] },
      { id: 3, title: 'Third Result', score: 0.72, tags: ['archived'] },
    ],
    pagination: { page: 1, per_page: 10, total: 3, total_pages: 1 },
    meta: { request_id: 'req_5d81', duration_ms: 42, cache_hit: false },
  },
}
