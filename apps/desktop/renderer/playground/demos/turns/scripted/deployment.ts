/*
 * Scripts a release as a list of completed steps, with a written answer to go with it. It moves
 * from code changes through tests and the image to staging, then to production and the
 * announcements. The image name and the deploy command are shared, so steps that belong together
 * show the same values.
 */
import type { ResponseContent } from '@lumet/ui/chat/turn-types'
import text from '../../texts/deployment.md?raw'
import { ask, completed, edit, read, run, write } from './steps'

/**
 * Used by both the build and the push, so the image pushed is the one built. The version also
 * stands as plain text in the two announcements at the end, which must be changed by hand.
 */
const IMAGE = 'registry.example.com/shop:1.8.0'
/**
 * The name is both the folder and the namespace: 'staging' gives deploy/staging/ and -n staging.
 * Because of the &&, the wait for the rollout runs only if the apply succeeded.
 */
const deployTo = (cluster: string) =>
  `kubectl apply -f deploy/${cluster}/ && kubectl rollout status deployment/shop -n ${cluster}`

/**
 * The order carries the meaning: the browser tests come after staging and before production, and
 * the team hears of the release last. The numbers fall from 120 to 5 along with it. The edit step
 * gives the old text and then the new one, which repeats the old import below the added line.
 */
export const deploymentActivities = completed('deploy', [
  [120, read('docs/preferences.md')],
  [
    115,
    run('Git', 'git status && git log --oneline -5', 'Checking current branch status and recent commits'),
  ],
  [110, write('src/api/routes/preferences.ts', '// The routes of the preferences')],
  [
    105,
    edit(
      'src/api/index.ts',
      "import { users } from './routes/users'",
      "import { preferences } from './routes/preferences'\nimport { users } from './routes/users'",
    ),
  ],
  [100, write('src/components/PreferencesPanel.tsx', '// The panel of the preferences')],
  [
    95,
    run('npm', 'npm install zod react-hook-form', 'Installing zod and react-hook-form for the new feature'),
  ],
  [
    85,
    run(
      'Jest',
      'npx jest --coverage preferences',
      'Running unit tests with coverage for preferences feature',
    ),
  ],
  [80, run('ESLint', 'npx eslint --fix src/', 'Running ESLint and auto-fixing issues')],
  [70, run('Docker', `docker build -t ${IMAGE} .`, 'Building Docker container image for deployment')],
  [60, run('Docker', `docker push ${IMAGE}`, 'Pushing container image to Google Container Registry')],
  [50, run('Kubernetes', deployTo('staging'), 'Deploying to staging cluster and waiting for rollout')],
  [
    40,
    ask('Playwright', 'playwright_navigate', 'E2E Tests', 'Running E2E tests against staging environment', {
      url: 'https://staging.example.com/preferences',
    }),
  ],
  [
    30,
    run(
      'Terraform',
      'terraform plan -out plan && terraform apply plan',
      'Applying infrastructure changes for new API endpoint',
    ),
  ],
  [20, run('Kubernetes', deployTo('production'), 'Deploying to production cluster')],
  [
    10,
    ask(
      'Slack',
      'slack_send_message',
      'Announce Deployment',
      'Announcing successful deployment to the team',
      { channel: '#releases', text: 'Version 1.8.0 is live, with preferences' },
    ),
  ],
  [
    5,
    ask('Gmail', 'api_gmail', 'Send Release Notes', 'Sending release notes to stakeholders', {
      path: '/gmail/v1/users/me/messages/send',
      method: 'POST',
      body: { to: 'team@example.com', subject: 'What is new in 1.8.0' },
    }),
  ],
])

export const deploymentResponse: ResponseContent = { text, isStreaming: false }
