// One instrument a line. What it costs or yields, only a source of quotes can say.

/** Code, name, class, kind, badge, pinyin, initials, description. */
export const MARKET_ROWS = `
501206 | 汇添富创新未来混合(LOF) | FUND | 公募基金/LOF | 热门LOF | huitianfuchuangxinweilai | htfcxwl | 汇添富基金 · 战略配售与科技创新
501207 | 华夏创新未来混合(LOF) | FUND | 公募基金/LOF | 热门LOF | huaxiachuangxinweilai | hxcxwl | 华夏基金 · 创新企业与新兴产业
501208 | 易方达创新未来混合(LOF) | FUND | 公募基金/LOF | 热门LOF | yifangdachuangxinweilai | yfdcxwl | 易方达基金 · 创新成长与优质龙头
005827 | 易方达蓝筹精选混合 | FUND | 公募基金 | 百亿公募 | yifangdalanchoujingxuan | yfdlcjx | 易方达基金 · 港股与A股蓝筹龙头
161725 | 招商中证白酒指数(LOF)A | FUND | 公募基金/LOF | 白酒指数 | zhaoshangzhongzhengbaijiu | zszhbj | 跟踪中证白酒指数的一篮子酒企
260108 | 景顺长城新兴成长混合 | FUND | 公募基金 | 明星基金 | jingshunchangchengxinxingchengzhang | jsccxxcz | 景顺长城 · 消费与新兴成长龙头
003095 | 中欧医疗健康混合A | FUND | 公募基金 | 医药医疗 | zhongouyiliaojiankang | zoyljk | 中欧基金 · 创新药与医疗服务龙头
000051 | 华夏沪深300ETF联接A | FUND | 公募基金/联接 | 宽基指数 | huaxiahushen300 | hxhs300 | 一只基金买下沪深两市三百家龙头
001594 | 天弘中证银行ETF联接A | FUND | 公募基金 | 高股息红利 | tianhongzhongzhengyinhang | thzzyh | 中证银行指数 · 低估值与高股息
510300 | 华泰柏瑞沪深300 ETF | FUND | 场内ETF | 全市场第一 | huataibairuihushen300 | htbrhs300 | 规模与成交居前的沪深三百指数基金
510500 | 南方中证500 ETF | FUND | 场内ETF | 中盘成长 | nanfangzhongzheng500 | nfzz500 | 跟踪中证500的中盘成长型公司
159915 | 易方达创业板 ETF | FUND | 场内ETF | 高弹性科创 | yifangdachuangyeban | yfdcyb | 创业板指数 · 新能源与生物医药
588000 | 华夏上证科创板50 ETF | FUND | 场内ETF | 硬科技标杆 | huaxiakechuangban50 | hxkc50 | 科创五十指数 · 芯片与高端制造
513100 | 国泰纳斯达克100 ETF(QDII) | STOCK | QDII海外资产 | 美股科技 | guotainasidake100 | gtnsdk100 | 跟踪纳斯达克100的美国科技公司
513050 | 易方达中概互联 ETF(QDII) | STOCK | QDII海外资产 | 中概互联 | yifangdazhonggaihulian | yfdzghl | 在海外上市的中国互联网龙头公司
512880 | 国泰中证全指证券公司 ETF | FUND | 行业ETF | 券商ETF | guotaizhengquan | gtzq | 证券公司指数 · 跟随市场行情起伏
512010 | 易方达沪深300医药卫生 ETF | FUND | 行业ETF | 医药ETF | yifangdayiyaoweisheng | yfdyyws | 医药卫生指数 · 制药与医疗器械
Au9999 | 上海黄金交易所实物黄金 (Au9999) | GOLD | 实物贵金属 | 权威实金 | shanghaihuangjinjiaoyisuoau9999 | shhjjysau9999 | 国内实物黄金现货价格 (元/克)
Au100g | 中国金币投资金条 100g | GOLD | 实物贵金属 | 品牌金条 | zhongguojinbitouzijintiao | zgjbtzjt | 投资金条的零售价格，随金价每日调整
XAUUSD | 伦敦现货黄金 (美元计价) | GOLD | 实物贵金属 | 全球基准 | lundunxianhuohuangjin | ldxhhj | 国际现货黄金基准价格 (美元/盎司)
600519 | 贵州茅台 | STOCK | A股核心资产 | 消费白马 | guizhoumaotai | gzmt | 酱香型高端白酒的酿造与销售
300750 | 宁德时代 | STOCK | A股核心资产 | 新能源龙头 | ningdeshidai | ndsd | 动力电池与储能系统的研发和制造
000858 | 五粮液 | STOCK | A股核心资产 | 浓香白马 | wuliangye | wly | 浓香型高端白酒的酿造与销售
00700 | 腾讯控股 (HK) | STOCK | 港股蓝筹 | 互联网巨头 | tengxunkonggu | txkg | 社交、游戏、支付与云计算服务平台
09988 | 阿里巴巴-SW (HK) | STOCK | 港股蓝筹 | 电商云原生 | alibabagroup | albb | 电子商务、云计算与物流服务平台
AAPL | Apple 苹果公司 (US) | STOCK | 美股科技 | 消费电子 | pingguogongsi | pggs | 手机、电脑等消费电子与数字服务
NVDA | NVIDIA 英伟达 (US) | STOCK | 美股科技 | AI算力芯片 | yingweida | ywd | 图形处理器与人工智能算力芯片`

/** Code, name, bank, issuer, redemption, badge, pinyin, initials, description. */
export const WEALTH_ROWS = `
Y05A9TTL964N | 兴银添利天天利64号N | 兴业银行 | 兴银理财有限责任公司 | 每日可赎 | 明星活期 | xingyintianlitianli64hao | xyttl64h | 兴业银行 · 现金管理类，每日计息
9A100001 | 兴银添利天天利1号 | 兴业银行 | 兴银理财有限责任公司 | 每日可赎 | 兴银爆款 | xingyintianlitianli1hao | xyttl1h | 兴业银行 · 低波动的活期替代理财
CMB_ZZB01 | 招银理财·日日宝/朝朝宝 | 招商银行 | 招银理财有限责任公司 | T+0快速到账 | 招行顶流 | zhaoyinlichairiribao | zylcrrb | 招商银行 · 零钱自动理财，快速到账
8198 | 招银理财·招赢天天盈1号 | 招商银行 | 招银理财有限责任公司 | 每日可赎 | 招银优选 | zhaoyinlichaotianyiying | zylctty | 招商银行 · 每日开放的稳健现金理财
107301 | 招银理财·聚宝盆天天金 | 招商银行 | 招银理财有限责任公司 | 每日可赎 | 聚宝盆 | zhaoyinlichaijubaopen | zylcjbp | 招商银行 · 现金管理类，每日可赎
ICBC_TTY01 | 工银理财·天天添益快线 | 工商银行 | 工银理财有限责任公司 | 每日可赎 | 宇宙行现金 | gongyinlichaitiantianyiyi | gylctty | 工商银行 · 快速赎回的现金管理理财
ICBC_TXK01 | 工银理财·核心添益金管家 | 工商银行 | 工银理财有限责任公司 | T+0快速到账 | 工行快线 | gongyinlichaihexintianyi | gylchxty | 工商银行 · 稳健增值的现金管理理财
CCB_JXB01 | 建信理财·嘉鑫宝 | 建设银行 | 建信理财有限责任公司 | 每日可赎 | 建信旗舰 | jianxinlichaijiaxinbao | jxlcjxb | 建设银行 · 每日开放的现金管理理财
CCB_LB01 | 建信理财·龙宝活期理财 | 建设银行 | 建信理财有限责任公司 | 每日可赎 | 建行龙宝 | jianxinlichailongbao | jxlclb | 建设银行 · 随存随取的活期理财
BOC_AMHQR01 | 中银理财·日积月累天天计划 | 中国银行 | 中银理财有限责任公司 | 每日可赎 | 中银首选 | zhongyinlichairijiyuelui | zylcrjyl | 中国银行 · 每日开放，收益按日结转
BOCOM_TTY88 | 交银理财·天添益活期理财 | 交通银行 | 交银理财有限责任公司 | 每日可赎 | 交银旗舰 | jiaoyinlichaitiantianyi | jylctty | 交通银行 · 灵活申赎的活期理财
PAB_TTCZ01 | 平安理财·天天成长1号 | 平安银行 | 平安理财有限责任公司 | 每日可赎 | 平安热门 | pinganlichaitiantianchengzhang | palcttcz | 平安银行 · 稳健低波的现金管理理财
CITIC_TTB01 | 信银理财·天天宝活期理财 | 中信银行 | 信银理财有限责任公司 | 每日可赎 | 信银现金 | xinyinlichaitiantianbao | xylcttb | 中信银行 · 灵活申赎的活期理财
CMBC_TTZL01 | 民生理财·天天增利1号 | 民生银行 | 民生理财有限责任公司 | 每日可赎 | 民生旗舰 | minshenglichaitiantianzengli | mslcttzl | 民生银行 · 每日计息的现金管理理财
SPDB_TTL01 | 浦银理财·天添利现金管理 | 浦发银行 | 浦银理财有限责任公司 | 每日可赎 | 浦银现金 | puyinlichaitiantianli | pylcttl | 浦发银行 · 稳健低波的现金管理理财
WEBANK_HQ01 | 微众银行·活期+ | 微众银行 | 微众银行金融资产 | 实时支取 | 活期+ | weizhongyinhanghuoqi | wzyhhq | 微众银行 · 随时支取的活期资金管理
MYBANK_YLB01 | 网商银行·余利宝 | 网商银行 | 网商银行理财 | 实时支取 | 余利宝 | wangshangyinhangyulibao | wsyhylb | 网商银行 · 随时支取的小微经营理财`
